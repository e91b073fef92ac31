// The links of cells in a PDF. They lie over the cells, whose texts are drawn as all others.

import { WEB_AND_MAIL, safeExternalUrl } from '../../../../common'
import { LAST_COLUMN, LAST_ROW, type CellArea, type CellScalar } from '../../../../main/xlsx/contract'
import { overlaps } from '../../../../main/xlsx/package'
import { linksIn, placeKey, type Links } from '../../editing/at-cells'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { linkFormulaAt, wholeAddress } from '../../formula/links'
import type { Layout } from '../../grid/layout'
import { areaOf, cellArea } from '../../model/selection'
import type { Place } from '../../model/steps'
import type { Sheet } from '../../model/workbook'
import type { Asked } from '../asked'
import type { SvgContext } from './svg-context'

export class PrintedLinks {
  readonly #editor: SheetsEditor
  readonly #sheet: Sheet
  readonly #asked: Asked
  readonly #links: Links

  constructor(editor: SheetsEditor, sheet: Sheet, asked: Asked) {
    this.#editor = editor
    this.#sheet = sheet
    this.#asked = asked
    this.#links = linksIn(editor.book, sheet, { startRow: 0, endRow: LAST_ROW, startColumn: 0, endColumn: LAST_COLUMN })
  }

  paint(svg: SvgContext, layout: Layout, cells: CellArea): void {
    const merged = this.#editor.book.feature(this.#sheet, 'merges').filter(area => overlaps(area, cells))
    for (let row = cells.startRow; row <= cells.endRow; row++) {
      for (let column = cells.startColumn; column <= cells.endColumn; column++) {
        const place = { row, column }
        const box = layout.boxOf(areaOf(place, place))
        if (box.width <= 0 || box.height <= 0) continue
        // Merged cells lead where their first one does, which may stand on the page before.
        const { startRow, startColumn } = cellArea(place, merged)
        const address = this.#addressAt({ row: startRow, column: startColumn })
        if (address !== undefined) svg.link(address, box)
      }
    }
  }

  /** Cells of the workbook and files on this computer are nothing to whoever gets the PDF. */
  #addressAt(place: Place): string | undefined {
    const target = this.#links.get(placeKey(place)) ?? this.#resultAt(place)
    return typeof target === 'string' && !target.startsWith('#') ? safeExternalUrl(wholeAddress(target), WEB_AND_MAIL) : undefined
  }

  #resultAt({ row, column }: Place): CellScalar | undefined {
    const { book, calculation } = this.#editor
    const formula = linkFormulaAt(book, this.#sheet, { row, column })
    if (formula === undefined) return undefined
    // Most are written out, and need no calculation of the workbook.
    const written = /^"([^"]*)"$/.exec(formula)?.[1]
    return written ?? this.#asked.answer(`link ${row} ${formula}`, () => calculation.ask({ sheetId: this.#sheet.id, row, formula }))
  }
}
