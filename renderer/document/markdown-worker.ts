import { markdownBodyHtml } from './markdown-body'

addEventListener('message', ({ data, ports }: MessageEvent<string>) => {
  ports[0]?.postMessage(markdownBodyHtml(data, { anchors: true }))
})
