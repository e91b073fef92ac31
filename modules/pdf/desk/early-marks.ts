// A mark on words that have just been changed waits until they are read. Whoever saves, closes or undoes means that mark, too.

let waiting: Promise<unknown> | undefined

export function waitForMark(mark: Promise<void>): void {
  const all = Promise.all([waiting, mark.catch(error => console.error('The words could not be marked.', error))]).then(() => {
    if (waiting === all) waiting = undefined
  })
  waiting = all
}

/** At once when no mark waits. */
export function afterMarks(run: () => void): void {
  if (waiting) void waiting.then(run)
  else run()
}

export async function finishMarks(): Promise<void> {
  await waiting
}
