// Running headers and footers as the codes of a worksheet, and the paper on which they are printed.

import { PAGE_MARK, PAPERS, type PaperName } from '../../../common'
import { PAPER_NUMBERS } from '../../xlsx/contract'
import type { FurnitureEntry, IrPage } from '../layout'

const SAME_PT = 3

export interface HeaderFooter {
  oddHeader: string
  oddFooter: string
}

export interface Paper {
  paperSize?: number
  orientation: 'portrait' | 'landscape'
}

export function headerFooterOf(lines: readonly FurnitureEntry[], pageWidthPt: number): HeaderFooter {
  const fromTop = lines.filter(({ band }) => band === 'top').toSorted((a, b) => a.edgeDistPt - b.edgeDistPt)
  const toBottom = lines.filter(({ band }) => band === 'bottom').toSorted((a, b) => b.edgeDistPt - a.edgeDistPt)
  return { oddHeader: bandCode(fromTop, pageWidthPt), oddFooter: bandCode(toBottom, pageWidthPt) }
}

export function paperOf({ widthPt, heightPt }: IrPage): Paper {
  const [short, long] = [Math.min(widthPt, heightPt), Math.max(widthPt, heightPt)]
  const isSame = ({ width, height }: { width: number; height: number }): boolean =>
    Math.abs(72 * width - short) <= SAME_PT && Math.abs(72 * height - long) <= SAME_PT
  const paper = (Object.keys(PAPERS) as PaperName[]).find(name => isSame(PAPERS[name]))
  return { ...(paper && { paperSize: PAPER_NUMBERS[paper] }), orientation: widthPt > heightPt ? 'landscape' : 'portrait' }
}

function bandCode(lines: readonly FurnitureEntry[], pageWidthPt: number): string {
  const sectionOf = ({ x0, x1 }: FurnitureEntry) => 'LCR'[Math.floor(Math.min(Math.max((x0 + x1) / 2 / pageWidthPt, 0), 0.99) * 3)]
  return ['L', 'C', 'R']
    .map(section => [section, lines.filter(line => sectionOf(line) === section)] as const)
    .map(([section, found]) => (found.length > 0 ? `&${section}${found.map(lineCode).join('\n')}` : ''))
    .join('')
}

/** Digits after the page number's code would be added to it, hence the blank. */
function lineCode({ text }: FurnitureEntry): string {
  return text
    .replaceAll('&', '&&')
    .replaceAll(new RegExp(`${PAGE_MARK}(?=[+-]\\d)`, 'g'), '&P ')
    .replaceAll(PAGE_MARK, '&P')
}
