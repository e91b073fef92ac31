// Figures and tables with their captions stand where a page has room for them, also in the middle of a paragraph.

import type { IrBlock } from '../records'
import { lineFontSize, lineText, medianFontSize } from '../text'

/** "Figure 3.", "Fig. 2:", "Tabela 1 –", "Abb. 4" */
const CAPTION =
  /^(?:Fig(?:ure|ura|\.)?|Tab(?:le|ela|elle|la|leau|\.)?|Abb(?:ildung|\.)?|Quadro|Gráfico|Graph|Chart|Diagram|Scheme|Listing|Algorithm|Box|Рис(?:унок|\.)?|Таблица|图|表|図)\s*[\dIVX]+(?:[.-]\d+)*(\s*(?:$|[.:–—|(]))?/iu
/** Letters within a figure, against those of its caption. */
const LABEL_SIZE_RATIO = 0.9

/** The first block that is no part of the figures above it. */
export function textBelowFigures(blocks: readonly IrBlock[]): IrBlock | undefined {
  return blocks[figuresAtStart(blocks)]
}

/** The last block that is no part of the figures below it. */
export function textAboveFigures(blocks: readonly IrBlock[]): IrBlock | undefined {
  return blocks.at(-1 - figuresAtStart(blocks.toReversed()))
}

export function areFigures(blocks: readonly IrBlock[]): boolean {
  return blocks.length > 0 && figuresAtStart(blocks) === blocks.length
}

/** How many of the blocks belong to figures with captions; both may stand above the other. */
function figuresAtStart(blocks: readonly IrBlock[]): number {
  const end = blocks.findIndex(
    (block, index) => !isCaption(block) && !isDrawn(block) && !isLabel(block, blocks.slice(index + 1).find(isCaption)),
  )
  const figures = end < 0 ? blocks : blocks.slice(0, end)
  return figures.some(isCaption) && figures.some(isDrawn) ? figures.length : 0
}

/** "Figure 7 shows" begins a sentence of the text. */
export function isCaption(block: IrBlock): boolean {
  const [line] = block.kind === 'text' ? block.lines : []
  const name = line && CAPTION.exec(lineText(line))
  return Boolean(name && (name[1] !== undefined || line.spans[0]!.bold))
}

function isDrawn(block: IrBlock): boolean {
  return block.kind !== 'text' || block.isCode === true
}

function isLabel(block: IrBlock, caption: IrBlock | undefined): boolean {
  if (block.kind !== 'text' || caption?.kind !== 'text' || block.lines.length === 0) return false
  return medianFontSize(block.lines) <= LABEL_SIZE_RATIO * lineFontSize(caption.lines[0]!)
}
