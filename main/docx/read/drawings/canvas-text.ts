// Texts of drawing canvases, which have paragraphs of their own kind.

import { attrsOf, collectNodes, findChild, findChildren, integerOf, textOf, type XNode } from '../../../office-graphics/xml'
import { present, type DocRun, type DocTextbox, type TextboxParagraph } from '../../model'
import { positive } from '../formats/property-values'

export function canvasTextBoxes(top: readonly XNode[]): DocTextbox[] {
  return collectNodes(top, 'a:txSp').flatMap(shape => {
    const paras = findChildren(findChild(shape, 'a:txBody') ?? {}, 'a:p').map(canvasParagraph)
    const filled = paras.filter(({ runs }) => runs.length > 0)
    return filled.length > 0 ? [{ paras: filled, readOnly: true }] : []
  })
}

function canvasParagraph(paragraph: XNode): TextboxParagraph {
  const runs = findChildren(paragraph, 'a:r').flatMap(run => {
    const text = textOf(findChild(run, 'a:t') ?? {})
    if (text === '') return []
    const properties = findChild(run, 'a:rPr') ?? {}
    const { sz, b } = attrsOf(properties)
    const typeface = attrsOf(findChild(properties, 'a:latin') ?? {})['typeface']
    return [
      present<DocRun>({
        text,
        // Hundredths of a point.
        sizeHalfPoints: positive(Math.round((integerOf(sz) ?? 0) / 50)),
        bold: b === '1' || undefined,
        font: typeface?.startsWith('+') ? undefined : typeface,
      }),
    ]
  })
  const isCentred = attrsOf(findChild(paragraph, 'a:pPr') ?? {})['algn'] === 'ctr'
  return isCentred ? { runs, align: 'center' } : { runs }
}
