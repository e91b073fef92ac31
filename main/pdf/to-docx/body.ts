// The body of the new document while it is written: its blocks, the section that is open, and whether a page has yet to begin.

import type { FinalBlock, SectionSettings } from '../../docx'
import type { PageGeometry } from './page-geometry'
import { generated } from './paragraphs'
import { TIGHT_LINE_TWIPS } from './text-measures'
import { sameSignature, sectionBreakParagraph, sectionSettings, singleColumnSig, type ColumnSignature, type SectionStart } from './sections'
import { twips } from './units'

/** A table tells less by its own borders. */
const MIN_SPACING_PT = 2
const COLUMN_BREAK = '\v'

export class Body {
  readonly blocks: FinalBlock[] = []
  readonly #geo: PageGeometry
  #open?: ColumnSignature
  #start: SectionStart = 'nextPage'
  #mustEnd = false
  #isTitlePgPending: boolean
  #needsBreak = false
  #endsWithTable = false

  /** `titlePg`: the first section has a header of its own on its first page. */
  constructor(geo: PageGeometry, titlePg: boolean) {
    this.#geo = geo
    this.#isTitlePgPending = titlePg
  }

  /** What is written next begins a new page. */
  beginPage(): void {
    this.#needsBreak = true
  }

  /** Whether the next piece has to begin the page; it then has done so. */
  takePageBreak(): boolean {
    const isNeeded = this.#needsBreak
    this.#needsBreak = false
    return isNeeded
  }

  /** What follows stands in columns like these. The section that is open goes on if it can. */
  openSection(signature: ColumnSignature): void {
    const atPageStart = this.#needsBreak
    const open = this.#open
    const goesOn = open && !this.#mustEnd && sameSignature(open, signature) && !(atPageStart && signature.columns > 1)
    this.#mustEnd = false
    if (goesOn) return
    this.#open = signature
    if (!open) return
    // Nothing but a new page can have another size.
    const { pageWidthTwips, pageHeightTwips } = open
    if (!atPageStart) this.#open = { ...signature, pageWidthTwips, pageHeightTwips }
    if (this.#endsWithTable) this.writeSpacer()
    this.write(sectionBreakParagraph(open, this.#geo, this.#start, this.#isTitlePgPending))
    this.#isTitlePgPending = false
    this.#start = atPageStart ? 'nextPage' : 'continuous'
    this.#needsBreak = false
  }

  /** Whatever follows stands in a section of its own. */
  endSection(): void {
    this.#mustEnd = true
  }

  write(block: FinalBlock): void {
    this.blocks.push(block)
    this.#endsWithTable = false
  }

  /**
   * Two tables in a row would be one, so a paragraph stands between them. One that floats needs it too: text in frames belongs to
   * what follows it.
   */
  writeTable(table: FinalBlock, spacingPt: number, { floats = false } = {}): void {
    const pageBreakBefore = this.takePageBreak()
    if (pageBreakBefore || this.#endsWithTable || floats || spacingPt >= MIN_SPACING_PT)
      this.write(spacerParagraph(spacingPt, pageBreakBefore))
    this.write(table)
    this.#endsWithTable = true
  }

  /** For pieces that cannot begin a page themselves. */
  writePageBreak(spacingPt = 0): boolean {
    const isNeeded = this.takePageBreak()
    if (isNeeded) this.write(spacerParagraph(spacingPt, true))
    return isNeeded
  }

  writeColumnBreak(): void {
    const format = { spaceAfter: 0, lineRule: 'exact', lineRawTwips: TIGHT_LINE_TWIPS }
    this.write(generated('paragraph', { format, runs: [{ text: COLUMN_BREAK }] }))
  }

  writeSpacer(): void {
    this.write(spacerParagraph(0, false))
  }

  /** The settings of the last section. The body of a document never ends with a table. */
  finish(firstPage: { widthPt: number; heightPt: number }): { section: SectionSettings; sectionStartType?: SectionStart; titlePg?: true } {
    if (this.#endsWithTable) this.writeSpacer()
    const section = sectionSettings(this.#open ?? singleColumnSig(firstPage), this.#geo)
    const hasBreaks = this.blocks.some(block => block.kind === 'xml' && block.xml.includes('<w:sectPr'))
    return { section, ...(hasBreaks && { sectionStartType: this.#start }), ...(this.#isTitlePgPending && { titlePg: true }) }
  }
}

/** An empty paragraph of exactly this height, but for a point that every paragraph has. */
function spacerParagraph(heightPt: number, pageBreakBefore: boolean): FinalBlock {
  const lineRawTwips = Math.max(TIGHT_LINE_TWIPS, twips(heightPt))
  return generated('paragraph', {
    format: { spaceAfter: 0, lineRule: 'exact', lineRawTwips, ...(pageBreakBefore && { pageBreakBefore }) },
    runs: [],
  })
}
