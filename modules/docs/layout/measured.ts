// Headers, notes and repeated rows are drawn in a hidden element to learn how high they are.

/** What `read` finds while the content is laid out. The element is empty again before anybody else could meet its words. */
export function measured<Result>(probe: HTMLElement, widthPx: number, content: HTMLElement, read: () => Result): Result {
  probe.style.cssText = `width:${widthPx}px`
  probe.replaceChildren(content)
  const result = read()
  probe.replaceChildren()
  return result
}
