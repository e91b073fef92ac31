// The text inside text boxes, and the text that stands in a paragraph beside them.

import { childrenOf, childrenThroughSdt, findChild, nameOf, type XNode } from '../../../office-graphics/xml'
import { present, type DocRun, type RunContext, type TextboxParagraph } from '../../model'
import { extractParaFormat } from '../formats/paragraph-format'
import { listRefOf } from '../formats/paragraph-kind'
import { valOf } from '../formats/property-values'
import { extractRuns } from '../runs/runs'
import { isBlank } from '../text/visible-text'

const CELL_GAP = '\u2002\u2002'

/** Any element with body content will do. Tables become a paragraph for each row. */
export function txbxContentParas(content: XNode, context: RunContext): TextboxParagraph[] {
  return childrenOf(content).flatMap(child => {
    switch (nameOf(child)) {
      case 'w:p':
        return [boxParagraph(child, context)]
      case 'w:tbl':
        return txbxTableParas(child, context)
      case 'w:customXml':
        return txbxContentParas(child, context)
      case 'w:sdt':
        return txbxContentParas(findChild(child, 'w:sdtContent') ?? {}, context)
      default:
        return []
    }
  })
}

/** Tables and content controls inside a box cannot be edited as its plain paragraphs. */
export function txbxHasStructuredContent(content: XNode): boolean {
  return childrenOf(content).some(child => 'w:tbl' in child || 'w:sdt' in child)
}

function boxParagraph(paragraph: XNode, context: RunContext): TextboxParagraph {
  const properties = findChild(paragraph, 'w:pPr')
  const styleId = styleIdOf(paragraph)
  return present<TextboxParagraph>({
    ...(properties && extractParaFormat(properties)),
    runs: extractRuns(paragraph, context, { withFragments: true, withPictures: true }),
    styleId,
    list: listRefOf(context, properties, styleId),
  })
}

/** One paragraph for each row, the rows of nested tables after the row that holds them. */
function txbxTableParas(table: XNode, context: RunContext): TextboxParagraph[] {
  return childrenThroughSdt(table, 'w:tr').flatMap(row => {
    const cells = childrenThroughSdt(row, 'w:tc')
    const texts = cells.map(cell =>
      joinRuns(
        childrenThroughSdt(cell, 'w:p').map(paragraph => extractRuns(paragraph, context)),
        ' ',
      ),
    )
    const runs = joinRuns(texts, CELL_GAP)
    const nested = cells.flatMap(cell => childrenThroughSdt(cell, 'w:tbl')).flatMap(inner => txbxTableParas(inner, context))
    return runs.length > 0 || nested.length === 0 ? [{ runs }, ...nested] : nested
  })
}

/** Blank parts are left out. */
function joinRuns(parts: readonly DocRun[][], gap: string): DocRun[] {
  return parts
    .filter(runs => runs.some(run => !isBlank(run.text)))
    .flatMap((runs, index) => (index === 0 ? runs : [{ text: gap }, ...runs]))
}

function styleIdOf(paragraph: XNode): string | undefined {
  return valOf(findChild(paragraph, 'w:pPr') ?? {}, 'w:pStyle')
}
