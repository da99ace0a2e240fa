interface Work {
  storage: object
  run(): Promise<void>
  drop(reason: Error): void
}

// What is asked below each folder, with what is under way at the front. Of a disk that hangs each question
// would keep one of Node's four threads. So they come one after the other, whichever storage asks: whoever
// switches sync on or unlocks the store opens a new one.
const folders = new Map<string, Work[]>()

export function takeTurn<Answer>(
  folder: string,
  storage: object,
  work: () => Promise<Answer>,
): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const works = folders.get(folder) ?? []
    works.push({ storage, run: () => work().then(resolve, reject), drop: reject })
    if (works.length > 1) return
    folders.set(folder, works)
    void goOn(folder, works)
  })
}

// What a closed storage was still to do would wait in memory, parts of attachments too.
export function leaveTurns(storage: object): void {
  for (const works of folders.values()) {
    for (const work of works.slice(1).filter(work => work.storage === storage)) {
      works.splice(works.indexOf(work), 1)
      work.drop(new Error('The storage was closed'))
    }
  }
}

async function goOn(folder: string, works: Work[]): Promise<void> {
  for (let work = works[0]; work; work = works[0]) {
    await work.run()
    works.shift()
  }
  folders.delete(folder)
}
