/*
 * Checks how paginate cuts an area into pages, using one table of cases. Each case overrides a few
 * settings of a plain page, and the areas found are compared, in order, as A1 texts. The sizes are
 * small round numbers, so the expected pages can be worked out by hand.
 */
import { expect, test } from 'vitest'
import { PAGE_MARGINS } from '../../../../main/xlsx/contract'
import { areasText } from '../../formula/cell-ranges'
import { Lines } from '../../grid/lines'
import type { PageNow } from '../page-setup/page-now'
import { paginate } from './paginate'

/** Rows of 20 and columns of 100 pixels; the third row is hidden. */
const ROWS = new Lines([
  { start: 0, count: 2, sizePx: 20 },
  { start: 2, count: 1, sizePx: 0 },
  { start: 3, count: 997, sizePx: 20 },
])
const COLUMNS = new Lines([{ start: 0, count: 50, sizePx: 100 }])
const PAGE: PageNow = {
  isLandscape: false,
  paperSize: 9,
  scale: 100,
  fit: undefined,
  margins: PAGE_MARGINS.normal,
  hasGridlines: false,
  hasHeadings: false,
  areas: undefined,
  titleRows: undefined,
  titleColumns: undefined,
  header: {},
  footer: {},
  rowBreaks: [],
  columnBreaks: [],
}
const AREA = { startRow: 0, endRow: 9, startColumn: 0, endColumn: 3 }

test('pages take whole rows and columns, down first, and break where the user says', () => {
  // Two columns of 100 fit, and five visible rows of 20. The hidden third row takes no height, so
  // the first page reaches row 6. At a scale of 50 the room holds 500 by 200, enough for all 400
  // by 180.
  const room = { width: 250, height: 100 }
  // A break at 1 comes before the second row or column. A title row takes 20 from every page, the
  // first included, leaving four visible rows. Fitting a direction overrides the breaks in it; a
  // height of 0 leaves the row breaks in force.
  for (const [change, pages] of [
    [{}, ['A1:B6', 'A7:B10', 'C1:D6', 'C7:D10']],
    [{ scale: 50 }, ['A1:D10']],
    [{ rowBreaks: [1], columnBreaks: [1] }, ['A1', 'A2:A7', 'A8:A10', 'B1:C1', 'B2:C7', 'B8:C10', 'D1', 'D2:D7', 'D8:D10']],
    [{ titleRows: [0, 0] }, ['A1:B5', 'A6:B9', 'A10:B10', 'C1:D5', 'C6:D9', 'C10:D10']],
    [{ fit: { width: 1, height: 0 }, rowBreaks: [1], columnBreaks: [1] }, ['A1:D1', 'A2:D10']],
    [{ fit: { width: 1, height: 1 }, rowBreaks: [1] }, ['A1:D10']],
  ] as [Partial<PageNow>, string[]][]) {
    const { pages: found } = paginate([AREA], ROWS, COLUMNS, { ...PAGE, ...change }, room)
    expect(found.map(area => areasText([area]))).toEqual(pages)
  }
})
