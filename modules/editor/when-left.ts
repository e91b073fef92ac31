/** A field learns that it has lost the keyboard a little before its page does. */
const PAGE_LEAVES_MS = 100

/**
 * For a field that goes when its user does something else on the page. While he looks into another tab, a menu or another program, it waits
 * for him, and has the keyboard again when he is back. `gone`: the element that has got the keyboard, if it is one of the page.
 */
export function whenLeft(field: HTMLElement, gone: EventTarget | null, end: () => void): void {
  if (gone) return end()
  const leaving = setTimeout(() => {
    if (document.activeElement === field) return
    if (!field.isConnected || document.hasFocus()) return end()
    const goOn = (): void => {
      if (document.activeElement === document.body) field.focus({ preventScroll: true })
      whenLeft(field, null, end)
    }
    window.addEventListener('focus', goOn, { once: true })
  }, PAGE_LEAVES_MS)
  // When it goes after that, its text may be open again in another field, which this would end.
  field.addEventListener('focus', () => clearTimeout(leaving), { once: true })
}
