// One answer from a worker that is asked again and again. It finds the way back with the question.
export function askWorker<Answer>(worker: Worker, question: unknown): Promise<Answer> {
  const { port1: reply, port2: there } = new MessageChannel()
  worker.postMessage(question, [there])
  return new Promise(resolve => {
    reply.onmessage = ({ data }) => {
      reply.close()
      resolve(data)
    }
  })
}
