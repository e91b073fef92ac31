// How the sheet is printed, beside its pages.

import { Printer } from 'lucide-react'
import { PAGE_MARGINS, PAPER_NUMBERS } from '../../../../main/xlsx/contract'
import { columnToLetters } from '../../../../main/xlsx/package'
import { useStrings } from '../../../../page/strings'
import { Button, Checkbox, Dropdown, Field, NumberField, Option, PanelGroup, PanelRow, Segments } from '../../../../page/ui'
import { useStore } from '../../../editor'
import { areasText, readAreas } from '../../formula/cell-ranges'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { changeFeature } from '../change'
import { exportPdf, print } from '../printing/print-sheet'
import { RangeField } from '../RangeField'
import { pageNow, type PageNow } from './page-now'
import { PageTexts } from './PageTexts'
import type { PageChanges } from '../../model/features/page-setup'

/**
 * What each group gets: the page as it is now, and one way to change it.
 */
interface PartProps {
  desk: Desk
  page: PageNow
  change: (changes: PageChanges) => void
}

/**
 * The groups show what pageNow finds and hand back only the settings they touch; the next
 * rendering reads the page anew.
 */
export function PagePanel({ desk }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor } = desk
  // The result is not used. The call has the panel render again when one of these changes, as the
  // page below is read from the editor itself.
  useStore(editor, ({ workbook, sheetId, arrivals }) => ({ workbook, sheetId, arrivals }))
  const page = pageNow(editor.book, editor.sheet)
  // Lays the new settings over those changed before: after a paper size, a change of scale keeps
  // the size and replaces only scale.
  const change = (changes: PageChanges): void => void changeFeature(desk, 'page', now => ({ ...now, ...changes }))
  const part = { desk, page, change }
  return (
    <>
      <PanelGroup title={t('pages')}>
        <PanelRow>
          <Button look="primary" onClick={() => void print(desk)}>
            <Printer aria-hidden />
            {t('print')}
          </Button>
          <Button onClick={() => void exportPdf(desk)}>{t('exportPdf')}</Button>
        </PanelRow>
      </PanelGroup>
      <PaperGroup {...part} />
      <ContentGroup {...part} />
      <BreaksGroup {...part} />
      <PageTexts title={t('header')} parts={page.header} onChange={header => change({ header })} />
      <PageTexts title={t('footer')} parts={page.footer} onChange={footer => change({ footer })} />
    </>
  )
}

function PaperGroup({ page, change }: PartProps) {
  const t = useStrings(SHEETS_STRINGS)
  const { isLandscape, paperSize, scale, fit, margins } = page
  // A preset counts only if each of its sides equals the margin of the page exactly. One side that
  // differs leaves it undefined, and the list then shows an extra entry for other margins.
  const preset = (['normal', 'wide', 'narrow'] as const).find(name =>
    Object.entries(PAGE_MARGINS[name]).every(([side, inches]) => margins[side as keyof typeof margins] === inches),
  )
  // The dropdown works with texts, so the paper numbers become strings here and numbers again when
  // picked.
  const papers = Object.entries(PAPER_NUMBERS).map(([name, number]) => ({ value: String(number), label: name }))
  // Zero means that a direction is not limited: a width of 1 and a height of 0 is "width". Without
  // fit, the page goes by its scale.
  const fitting = fit === undefined ? 'scale' : fit.height === 0 ? 'width' : fit.width === 0 ? 'height' : 'pages'
  // The way back from the choice: "width" gives 1 across and 0 down, "height" the reverse, and
  // "pages" 1 for both. "scale" only turns fitting off and leaves the numbers as they are.
  const setFitting = (picked: string): void =>
    change(
      picked === 'scale'
        ? { fitToPage: false }
        : { fitToPage: true, fitToWidth: picked === 'height' ? 0 : 1, fitToHeight: picked === 'width' ? 0 : 1 },
    )
  // A paper number that is not in the list gets an entry of its own in front, so the dropdown can
  // show it. The empty entry for margins changes nothing when picked. Number fields appear just
  // for the directions that are limited, and the zoom only without fitting.
  return (
    <PanelGroup title={t('paper')}>
      <Segments
        label={t('orientation')}
        value={isLandscape ? 'landscape' : 'portrait'}
        options={[
          { value: 'portrait', label: t('portrait') },
          { value: 'landscape', label: t('landscape') },
        ]}
        onPick={orientation => change({ orientation })}
      />
      <PanelRow>
        <Field label={t('size')}>
          <Dropdown
            ariaLabel={t('size')}
            value={String(paperSize)}
            options={
              papers.some(({ value }) => value === String(paperSize))
                ? papers
                : [{ value: String(paperSize), label: t('otherFormat') }, ...papers]
            }
            onPick={picked => change({ paperSize: Number(picked) })}
          />
        </Field>
        <Field label={t('margins')}>
          <Dropdown
            ariaLabel={t('margins')}
            value={preset ?? ''}
            options={[
              ...(preset ? [] : [{ value: '', label: t('otherFormat') }]),
              ...(['normal', 'wide', 'narrow'] as const).map(value => ({ value, label: t(`margins-${value}`) })),
            ]}
            onPick={picked => picked && change({ margins: picked as keyof typeof PAGE_MARGINS })}
          />
        </Field>
      </PanelRow>
      <PanelRow>
        <Field label={t('scaling')}>
          <Dropdown
            ariaLabel={t('scaling')}
            value={fitting}
            options={(['scale', 'width', 'height', 'pages'] as const).map(value => ({ value, label: t(`fit-${value}`) }))}
            onPick={setFitting}
          />
        </Field>
        {fit ? (
          <>
            {fit.width > 0 && (
              <Field label={t('across')}>
                <NumberField value={fit.width} least={1} most={1000} decimals={0} onApply={fitToWidth => change({ fitToWidth })} />
              </Field>
            )}
            {fit.height > 0 && (
              <Field label={t('down')}>
                <NumberField value={fit.height} least={1} most={1000} decimals={0} onApply={fitToHeight => change({ fitToHeight })} />
              </Field>
            )}
          </>
        ) : (
          <Field label={t('zoom')}>
            <NumberField value={scale} unit="%" least={10} most={400} step={5} decimals={0} onApply={next => change({ scale: next })} />
          </Field>
        )}
      </PanelRow>
    </PanelGroup>
  )
}

/**
 * Both range fields take typed text and answer whether it could be used; false means that nothing
 * was changed.
 */
function ContentGroup({ desk, page, change }: PartProps) {
  const t = useStrings(SHEETS_STRINGS)
  const { book, snapshot } = desk.editor
  // titleRows counts from zero and includes its last row, so [0, 1] is shown below as "1:2".
  const { areas = [], titleRows, hasGridlines, hasHeadings } = page
  return (
    <PanelGroup title={t('content')}>
      <RangeField
        desk={desk}
        label={t('printArea')}
        value={areasText(areas)}
        placeholder={t('all')}
        onApply={text => {
          // An empty field is valid: null takes the print area away, and the placeholder says that
          // all is printed.
          if (text.trim() === '') {
            change({ printArea: null })
            return true
          }
          // Text that cannot be read gives no area. The area found is written back through
          // areasText and not as it was typed.
          const [area, ...others] = readAreas(book, snapshot.sheetId, text) ?? []
          if (area && others.length === 0) change({ printArea: areasText([area]) })
          // Exactly one area is accepted here, though a page may already have several, which the
          // field shows.
          return area !== undefined && others.length === 0
        }}
      />
      <RangeField
        desk={desk}
        label={t('titleRows')}
        value={titleRows ? `${titleRows[0] + 1}:${titleRows[1] + 1}` : ''}
        placeholder={t('none')}
        onApply={text => {
          // Blank text removes the title rows, again with null.
          if (text.trim() === '') {
            change({ printTitles: null })
            return true
          }
          // A single number means one row: "3" is read as "3:3". Of several areas only the first
          // is used.
          const [area] = readAreas(book, snapshot.sheetId, /^\d+$/.test(text.trim()) ? `${text}:${text}` : text) ?? []
          // Only the rows of the area count, and they are written from one: startRow 0 and endRow
          // 1 become "1:2". A range of cells thus stands for the rows it covers.
          if (area) change({ printTitles: `${area.startRow + 1}:${area.endRow + 1}` })
          return area !== undefined
        }}
      />
      <PanelRow>
        <Option>
          <Checkbox checked={hasGridlines} onChange={event => change({ printGridlines: event.target.checked })} />
          {t('gridlines')}
        </Option>
        <Option>
          <Checkbox checked={hasHeadings} onChange={event => change({ printHeadings: event.target.checked })} />
          {t('headings')}
        </Option>
      </PanelRow>
    </PanelGroup>
  )
}

/** Before the cell that was selected last. */
function BreaksGroup({ desk, page, change }: PartProps) {
  const t = useStrings(SHEETS_STRINGS)
  // The checkboxes follow the active cell, so they change as the selection moves.
  const { row, column } = useStore(desk.editor, snapshot => snapshot.selection).active
  // Read as rowBreaks and columnBreaks, but the changes call the second colBreaks.
  const { rowBreaks, columnBreaks } = page
  // Takes a break out if it is there, or else adds it in ascending order: 5 turns [3, 8] into [3,
  // 5, 8], and once more gives [3, 8]. Both ways make a new list.
  const toggled = (breaks: readonly number[], place: number): number[] =>
    breaks.includes(place) ? breaks.filter(one => one !== place) : [...breaks, place].toSorted((a, b) => a - b)
  // Places count from zero and a break lies before its row or column, so the first of each has
  // none and its box is disabled. The labels count rows from one. The button below empties both
  // lists in one change.
  return (
    <PanelGroup title={t('breaks')}>
      <PanelRow>
        <Option>
          <Checkbox
            checked={rowBreaks.includes(row)}
            disabled={row === 0}
            onChange={() => change({ rowBreaks: toggled(rowBreaks, row) })}
          />
          {t('breakBeforeRow', { row: row + 1 })}
        </Option>
        <Option>
          <Checkbox
            checked={columnBreaks.includes(column)}
            disabled={column === 0}
            onChange={() => change({ colBreaks: toggled(columnBreaks, column) })}
          />
          {t('breakBeforeColumn', { column: columnToLetters(column) })}
        </Option>
      </PanelRow>
      {rowBreaks.length + columnBreaks.length > 0 && (
        <Button size="small" onClick={() => change({ rowBreaks: [], colBreaks: [] })}>
          {t('removeBreaks')}
        </Button>
      )}
    </PanelGroup>
  )
}
