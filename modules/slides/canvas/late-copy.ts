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

/** `prepare` answers what fills the clipboard. Whatever the user has copied meanwhile stays there. */
export async function copyWhenThere(prepare: () => Promise<((data: DataTransfer) => void) | undefined>): Promise<void> {
  let hasCopied = false
  const waiting = new AbortController()
  // The copy for which this is done has come past the window already.
  for (const type of ['copy', 'cut']) window.addEventListener(type, () => (hasCopied = true), { signal: waiting.signal, capture: true })
  const fill = await prepare().finally(() => waiting.abort())
  if (fill && !hasCopied) fillClipboard(fill)
}

export function fillClipboard(fill: (data: DataTransfer) => void): void {
  const copying = new AbortController()
  const onCopy = (event: ClipboardEvent): void => {
    // Nobody else is meant, wherever the keyboard is by now.
    event.stopImmediatePropagation()
    event.preventDefault()
    const data = event.clipboardData!
    fill(data)
    // With nothing selected the clipboard stays as it is.
    if (data.types.length > 0) last = keptData(data)
  }
  window.addEventListener('copy', onCopy, { signal: copying.signal, capture: true })
  isFilling = true
  document.execCommand('copy')
  isFilling = false
  copying.abort()
}

/** The browser takes it back after the event. */
export function keptData(data: DataTransfer): DataTransfer {
  const kept = new DataTransfer()
  for (const type of data.types) if (type !== 'Files') kept.setData(type, data.getData(type))
  for (const file of data.files) kept.items.add(file)
  return kept
}
