// Lines that hold nothing but a manual break. Under the page's old doctype they would have no height; they are as high as text of the break.

/** In a paragraph that was drawn for itself. */
export function raiseBlankLines(paragraph: Element): void {
  let isBlank = true
  for (const node of nodesIn(paragraph)) {
    if (node instanceof HTMLBRElement) {
      if (isBlank && node.dataset.piece !== undefined) node.before(heightOfLine())
      isBlank = true
    } else if (node instanceof Text ? node.data !== '' : node instanceof Element && node.matches('[data-piece]')) isBlank = false
  }
}

export function endsWithBreak(paragraph: Element): boolean {
  return nodesIn(paragraph).at(-1)?.nodeName === 'BR'
}

export function heightOfLine(): HTMLElement {
  const height = document.createElement('span')
  height.className = 'blank-line'
  return height
}

function nodesIn(root: Element): Node[] {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT)
  const found: Node[] = []
  while (walker.nextNode()) found.push(walker.currentNode)
  return found
}
