// The clipboard takes only what is there at once. What has to come from the host first is copied a second time.

/** `prepare` answers what fills the clipboard. Whatever the user has copied meanwhile stays there. */
export async function copyWhenThere(prepare: () => Promise<((data: DataTransfer) => void) | undefined>): Promise<void> {
  let hasCopied = false
  const waiting = new AbortController()
  // The copy for which this is done has come past the window already.
  for (const type of ['copy', 'cut']) window.addEventListener(type, () => (hasCopied = true), { signal: waiting.signal, capture: true })
  const fill = await prepare().finally(() => waiting.abort())
  if (!fill || hasCopied) return
  const copying = new AbortController()
  const onCopy = (event: ClipboardEvent): void => {
    // Nobody else is meant, wherever the keyboard is by now.
    event.stopImmediatePropagation()
    event.preventDefault()
    fill(event.clipboardData!)
  }
  window.addEventListener('copy', onCopy, { signal: copying.signal, capture: true })
  document.execCommand('copy')
  copying.abort()
}
