// The look of a table, and its rows and columns. Cells are changed at the one that is written in, or all at once.

import { ChevronDown } from 'lucide-react'
import { EMU_PER_CM, EMU_PER_PT } from '../../../main/office-graphics/geometry'
import type { EditOp } from '../../../main/hosts/slides/channels'
import type { RenderTableCell, TableNode } from '../../../main/slides/render/channels'
import { useStrings } from '../../../page/strings'
import { Button, Checkbox, Field, FieldGroup, MenuButton, NumberField, Option, PanelGroup, PanelRow, Segments } from '../../../page/ui'
import { useStore } from '../../editor'
import { selectedCells } from '../text/cell-range'
import { GridItems } from '../commands/GridItems'
import { editTable, gridCommands, linesInUse, type Lines } from '../editing/table-edits'
import { toEmu } from '../deck/places'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import type { Cell } from '../text/text-editing'
import type { SlidesDesk } from '../desk/desk'
import { AnchorField } from './AnchorField'
import { common } from '../desk/common'
import { SlideColour } from './SlideColour'

/**
 * A name added here needs an entry in STYLES, or that record does not compile. The order of the
 * entries there is the order of the buttons.
 */
type StyleName = 'none' | 'lightGrid' | 'zebraBlue' | 'zebraGray' | 'headerDarkBlue' | 'headerOrange' | 'noBorder' | 'fullBorder'

/** The host knows the styles by these names. */
const STYLES: Record<StyleName, { text: SlidesKey; head?: string; band?: string; lines?: string }> = {
  none: { text: 'stylePlain' },
  lightGrid: { text: 'styleLightGrid', lines: '#BFBFBF' },
  zebraBlue: { text: 'styleBlueBands', head: '#4472C4', band: '#D6E4F0' },
  zebraGray: { text: 'styleGreyBands', head: '#595959', band: '#EDEDED' },
  headerDarkBlue: { text: 'styleBlueHead', head: '#1F3864' },
  headerOrange: { text: 'styleOrangeHead', head: '#ED7D31' },
  noBorder: { text: 'styleBands', band: '#F2F2F2' },
  fullBorder: { text: 'styleDarkGrid', lines: '#000000' },
}

/**
 * First the name of the flag, used both to read `styleFlags` and as the key of the edit, then the
 * key of its text. `as const` keeps the names literal, so that they can index the flags.
 */
const FLAGS = [
  ['firstRow', 'headingRow'],
  ['lastRow', 'totalRow'],
  ['firstCol', 'firstColumn'],
  ['lastCol', 'lastColumn'],
  ['bandRow', 'stripedRows'],
  ['bandCol', 'stripedColumns'],
] as const

/**
 * Used when a width is entered while `line` holds no colour to keep, for instance because the
 * cells have no borders yet.
 */
const NEW_LINE = '#5A6673'

/**
 * Looks only at the first selected element and draws nothing unless that is a table. CellGroup
 * changes cells, GridGroup changes rows and columns, and the styles and flags here go to the table
 * as a whole.
 */
export function TableGroup({ desk }: { desk: SlidesDesk }) {
  const t = useStrings(SLIDES_STRINGS)
  const cell = useStore(desk.text.store, snapshot => snapshot.text?.cell)
  // The result is dropped on purpose: the call makes the group draw again when the selected cells
  // change. `selectedCells` below reads them from the desk, and without this the fields could go
  // on showing the earlier cells.
  useStore(desk.canvas, ({ cells }) => cells)
  const [found] = desk.editor.selection
  if (found?.node.type !== 'table') return null
  const table = found.node
  // Sends only the flag that was clicked, such as { firstRow: true }, not the whole set.
  const style = (edit: object): void => void editTable(desk, { op: 'setTableStyle', edit })
  return (
    <>
      <PanelGroup title={t('style')}>
        <Segments
          label={t('style')}
          columns={4}
          value={undefined}
          options={(Object.keys(STYLES) as StyleName[]).map(value => ({
            value,
            label: t(STYLES[value].text),
            icon: <StylePicture {...STYLES[value]} />,
          }))}
          onPick={styleName => void editTable(desk, { op: 'setTableStyle', styleName })}
        />
        <div className="format-options">
          {FLAGS.map(([name, key]) => (
            <Option key={name}>
              <Checkbox checked={table.styleFlags[name]} onChange={() => style({ [name]: !table.styleFlags[name] })} />
              {t(key)}
            </Option>
          ))}
          <Option>
            <Checkbox checked={table.rtl === true} onChange={() => style({ rtl: !table.rtl })} />
            {t('rightToLeft')}
          </Option>
        </div>
      </PanelGroup>
      <CellGroup desk={desk} table={table} cell={cell} selected={selectedCells(desk)?.cells} />
      <GridGroup desk={desk} table={table} />
    </>
  )
}

/**
 * A table of four rows, each 9 high in a box of 64 × 36. The head fills the first row, the bands
 * the second and fourth. Lines come last so that they lie on top; the outer ones are moved in by
 * half a unit, as half of their stroke would otherwise be cut off.
 */
function StylePicture({ head, band, lines }: { head?: string; band?: string; lines?: string }) {
  return (
    <svg className="format-table-style" viewBox="0 0 64 36" preserveAspectRatio="none" aria-hidden>
      {band && <path d="M0 9H64V18H0ZM0 27H64V36H0Z" fill={band} />}
      {head && <path d="M0 0H64V9H0Z" fill={head} />}
      {lines && <path d="M0 .5H64M0 9H64M0 18H64M0 27H64M0 35.5H64M.5 0V36M21 0V36M43 0V36M63.5 0V36" stroke={lines} fill="none" />}
    </svg>
  )
}

interface PartProps {
  desk: SlidesDesk
  table: TableNode
  /** The one that is written in. */
  cell: Cell | undefined
}

/**
 * The cell that is written in goes first, then the selected cells, then the whole table.
 */
function CellGroup({ desk, table, cell, selected }: PartProps & { selected: readonly RenderTableCell[] | undefined }) {
  const t = useStrings(SLIDES_STRINGS)
  // The last case must hand on `table.cells` itself and no copy: the title and `style` compare by
  // identity to tell whether the whole table is meant.
  const cells = cell ? table.cells.filter(({ row, col }) => row === cell.row && col === cell.col) : (selected ?? table.cells)
  // Counted from 0 in the table and from 1 for the reader: row 0, col 2 reads as row 1, column 3.
  const titleOf = ({ row, col }: Cell): string => t('cellAt', { row: row + 1, column: col + 1 })
  // Names the first and the last cell. With a single cell both are the same object, so the Set
  // leaves one and no dash appears; an empty list gives an empty title.
  const title =
    cells === table.cells ? t('allCells') : [...new Set([cells[0], cells.at(-1)])].flatMap(one => (one ? titleOf(one) : [])).join(' – ')
  // Anything but a solid fill counts as null. Cutting and capitals make "#d6e4f0ff" and "#D6E4F0"
  // the same colour.
  const fill = common(cells.map(one => (one.fill.kind === 'solid' ? one.fill.color.slice(0, 7).toUpperCase() : null)))
  // Four entries for each cell. A missing border stays in as undefined, so that it is weighed
  // against the others and not passed over.
  const lines = cells.flatMap(({ borders = {} }) => [borders.l, borders.r, borders.t, borders.b])
  const line = common(lines.map(one => one?.color.slice(0, 7).toUpperCase() ?? null))
  const widthPt = common(lines.map(one => one?.widthPt))
  // Names the cells only if fewer than the whole table are meant, and only by row and col, without
  // the rest of their drawing.
  const style = (edit: object): void =>
    void editTable(desk, {
      op: 'setTableStyle',
      edit: { ...edit, ...(cells !== table.cells && { cells: cells.map(({ row, col }) => ({ row, col })) }) },
    })
  // Colour and width are always written together, on all borders. A new colour keeps the shared
  // width or takes 1 pt if there is none; 1.5 pt are 19050 EMU.
  const setLines = (borderColor: string, points = widthPt ?? 1): void =>
    style({ borderPreset: 'all', borderColor, borderWidthEmu: Math.round(points * EMU_PER_PT) })
  // The anchor takes one op for each cell, all in a single call, while fill and borders go out as
  // one edit with a list of cells.
  return (
    <PanelGroup title={title}>
      <PanelRow>
        <FieldGroup label={t('fill')}>
          <SlideColour
            editor={desk.editor}
            label={t('fill')}
            current={fill}
            none={{ label: t('none'), onPick: () => style({ shadingColor: 'none' }) }}
            onPick={shadingColor => style({ shadingColor })}
          />
        </FieldGroup>
        <AnchorField
          value={common(cells.map(one => one.text?.anchor ?? 'top'))}
          onPick={anchor => void editTable(desk, ...cells.map(({ row, col }) => ({ op: 'setTableCellAnchor', row, col, anchor })))}
        />
      </PanelRow>
      <PanelRow>
        <FieldGroup label={t('borders')}>
          <SlideColour
            editor={desk.editor}
            label={t('borders')}
            current={line}
            none={{ label: t('none'), onPick: () => style({ borderPreset: 'none' }) }}
            onPick={color => setLines(color)}
          />
        </FieldGroup>
        <Field label={t('width')}>
          <NumberField value={widthPt} unit="pt" least={0.1} most={20} step={0.5} onApply={points => setLines(line ?? NEW_LINE, points)} />
        </Field>
      </PanelRow>
    </PanelGroup>
  )
}

function GridGroup({ desk, table }: Pick<PartProps, 'desk' | 'table'>) {
  const t = useStrings(SLIDES_STRINGS)
  // Relies on a slide being shown, whose scale is needed to turn pixels into EMU.
  const { slide } = desk.editor.shown!
  const { rows, columns } = linesInUse(desk, table)
  const commands = gridCommands(desk, table)
  // Serves rows and columns alike. `edges` are the positions of the grid lines, so line `at` lies
  // between edges[at] and edges[at + 1], and there must be one edge more than there are lines.
  const sizeField = (label: SlidesKey, edges: readonly number[], { first, last }: Lines, resize: (at: number, emu: number) => EditOp) => {
    // Both ends count: first 1 and last 3 give 1, 2 and 3.
    const lines = Array.from({ length: last - first + 1 }, (_, at) => first + at)
    // Rounded to hundredths of a centimetre before comparing, so that rows of 2.5397 and 2.5402
    // both count as 2.54 and share one value.
    const sizes = lines.map(at => Math.round((toEmu(edges[at + 1]! - edges[at]!, slide) / EMU_PER_CM) * 100) / 100)
    // Every line in use gets the size that was entered; it is not divided among them.
    return (
      <Field label={t(label)}>
        <NumberField
          value={common(sizes)}
          unit="cm"
          least={0.1}
          most={100}
          step={0.1}
          onApply={cm => void editTable(desk, ...lines.map(at => resize(at, Math.round(cm * EMU_PER_CM))))}
        />
      </Field>
    )
  }
  return (
    <PanelGroup title={t('rowsAndColumns')}>
      <PanelRow>
        {sizeField('rowHeight', table.gridY, rows, (row, hEmu) => ({ op: 'setTableRowHeight', row, hEmu }))}
        {sizeField('columnWidth', table.gridX, columns, (col, wEmu) => ({ op: 'setTableColWidth', col, wEmu }))}
      </PanelRow>
      <PanelRow>
        {(['insert', 'delete', 'merge'] as const).map(key => (
          <MenuButton
            key={key}
            button={
              <Button size="small">
                {t(key)}
                <ChevronDown aria-hidden />
              </Button>
            }
          >
            <GridItems commands={commands[key]} />
          </MenuButton>
        ))}
      </PanelRow>
    </PanelGroup>
  )
}
