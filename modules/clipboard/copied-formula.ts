// Formulas on their way through the clipboard: our own editors take them as formulas, and other programs, which know no MathML there, as
// words with roots and fractions in one line.

import { mathMLToOmml } from '../../main/office-graphics/math'

/** Longer ones stay words: nobody writes them, and reading them takes time. */
const MAX_LENGTH = 50_000

/** In the HTML that is copied. */
export function writeFormulas(copied: ParentNode): void {
  for (const formula of copied.querySelectorAll('math')) {
    const written = document.createElement('span')
    written.dataset.formula = formula.outerHTML
    written.append(...formulaText(formula))
    formula.replaceWith(written)
  }
}

/** As office math. Nothing for what is no formula. */
export function pastedFormula(element: HTMLElement): string | undefined {
  const mathml = element.localName === 'math' ? element.outerHTML : (element.dataset?.formula ?? '')
  if (!mathml.startsWith('<math') || mathml.length > MAX_LENGTH) return undefined
  try {
    return mathMLToOmml(mathml.replaceAll('&nbsp;', '\u00a0'))
  } catch {
    return undefined
  }
}

function formulaText(formula: Element): (string | Node)[] {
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
      return [...asOne(formula.children[0]!, first), '/', ...asOne(formula.children[1]!, second!)]
    case 'msqrt':
      return ['√(', ...Array.from(formula.children).flatMap(formulaText), ')']
    case 'mroot':
      return [raised('sup', second), '√(', ...first, ')']
    default:
      return Array.from(formula.children).flatMap(formulaText)
  }
}

function raised(tag: 'sup' | 'sub', parts: readonly (string | Node)[] = []): Element {
  const element = document.createElement(tag)
  element.append(...parts)
  return element
}

function asOne(part: Element, words: readonly (string | Node)[]): readonly (string | Node)[] {
  return part.querySelectorAll('mi, mn, mo, mtext').length > 1 ? ['(', ...words, ')'] : words
}
