// A formula of a page as words, roots and fractions in one line: documents that are pasted into know no MathML.

export function formulaText(formula: Element): (string | Node)[] {
  // The children are turned into words first, so the cases below join finished parts. An element
  // without child elements, such as a single letter, ends the descent and gives its text.
  const [first, second, third] = Array.from(formula.children, formulaText)
  if (!first) return [formula.textContent]
  switch (formula.localName) {
    case 'msup':
    case 'mover':
      return [...first, raised('sup', second)]
    case 'msub':
    case 'munder':
      return [...first, raised('sub', second)]
    case 'msubsup':
    case 'munderover':
      return [...first, raised('sub', second), raised('sup', third)]
    case 'mfrac':
      // Brackets keep a sum together: (a+b)/2 would otherwise read as a+b/2.
      return [...asOne(formula.children[0]!, first), '/', ...asOne(formula.children[1]!, second!)]
    case 'msqrt':
      return ['√(', ...Array.from(formula.children).flatMap(formulaText), ')']
    case 'mroot':
      return [raised('sup', second), '√(', ...first, ')']
    default:
      return Array.from(formula.children).flatMap(formulaText)
  }
}

/**
 * With no parts given, a script that lacks its child element becomes an empty one and does not
 * fail.
 */
function raised(tag: 'sup' | 'sub', parts: readonly (string | Node)[] = []): Element {
  const element = document.createElement(tag)
  element.append(...parts)
  return element
}

function asOne(part: Element, words: readonly (string | Node)[]): readonly (string | Node)[] {
  // The query looks below the part, not at the part itself, so a lone letter counts as 0.
  return part.querySelectorAll('mi, mn, mo, mtext').length > 1 ? ['(', ...words, ')'] : words
}
