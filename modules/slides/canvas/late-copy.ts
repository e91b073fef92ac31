// The clipboard takes only what is there at once. What has to come from the host first is copied a second time.

let isFilling = false
let last: DataTransfer | undefined

/** True while this page fills the clipboard by itself: nobody has pressed a key. */
export function isFillingClipboard(): boolean {
  return isFilling
}

/** What this page has put there by itself last. */
export function lastCopied(): DataTransfer | undefined {
  return last
}

/**
 * `prepare` answers what fills the clipboard. Whatever the user has copied meanwhile stays there. Answers false when the browser has refused,
 * as it does once the user is in another tab: what was to be cut must stay then.
 */
export async function copyWhenThere(prepare: () => Promise<((data: DataTransfer) => void) | undefined>): Promise<boolean> {
  let hasCopied = false
  const waiting = new AbortController()
  // The copy for which this is done has come past the window already.
  for (const type of ['copy', 'cut']) window.addEventListener(type, () => (hasCopied = true), { signal: waiting.signal, capture: true })
  const fill = await prepare().finally(() => waiting.abort())
  return !fill || hasCopied || fillClipboard(fill)
}

/** Answers whether the browser has let it. */
export function fillClipboard(fill: (data: DataTransfer) => void): boolean {
  const copying = new AbortController()
  let isFilled = false
  const onCopy = (event: ClipboardEvent): void => {
    // A copy that had to wait is told again from within `fill`, and is for others then.
    copying.abort()
    // Nobody else is meant, wherever the keyboard is by now.
    event.stopImmediatePropagation()
    event.preventDefault()
    const data = event.clipboardData!
    fill(data)
    isFilled = true
    // With nothing selected the clipboard stays as it is.
    if (data.types.length > 0) last = keptData(data)
  }
  window.addEventListener('copy', onCopy, { signal: copying.signal, capture: true })
  isFilling = true
  document.execCommand('copy')
  isFilling = false
  copying.abort()
  return isFilled
}

/** The browser takes it back after the event. */
export function keptData(data: DataTransfer): DataTransfer {
  const kept = new DataTransfer()
  for (const type of data.types) if (type !== 'Files') kept.setData(type, data.getData(type))
  for (const file of data.files) kept.items.add(file)
  return kept
}
