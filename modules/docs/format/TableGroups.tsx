// The table at the cursor: its rows and columns, and how the selected cells look.

import { selectedRect } from 'prosemirror-tables'
import { useStrings } from '../../../page/strings'
import { Checkbox, ColourField, Dropdown, Field, FieldGroup, Option, PanelRow, Segments } from '../../../page/ui'
import { CommandIcon, useStore } from '../../editor'
import type { DocsEditor } from '../editing/editor'
import {
  LINE,
  setCellFill,
  setCellLines,
  setCellPlace,
  setColumnWidth,
  setRows,
  setTablePlace,
  tableAt,
  type CellLines,
} from '../editing/tables'
import type { CellFields, TableFields } from '../look/table-css'
import { DOCS_STRINGS } from '../strings'
import { CELL_COLOURS } from '../desk/choices'
import type { GroupProps } from './group'
import { LengthField } from './LengthField'
import { placeOptions } from './ParagraphFields'

/**
 * Shows and changes the table at the cursor. tableHere reads everything from the top left cell of
 * the selection, its row, its column and the table, and both groups take their values from it
 * through useStore. Picks run table commands on the editor, and the fields then follow the changed
 * document. Outside a table, NO_TABLE stands in, so the groups can be drawn without a selection to
 * read.
 */
const STEPS = [
  'row-above',
  'row-below',
  'column-before',
  'column-after',
  'merge-cells',
  'split-cell',
  'delete-row',
  'delete-column',
  'delete-table',
] as const
/**
 * The kinds of lines the user can pick, each with the key of its label. The mixed state '' is left
 * out on purpose, as it can be shown but not applied.
 */
const LINES = { all: 'linesAll', outside: 'aroundSelection', horizontal: 'linesHorizontal', none: 'linesNone' } as const

export function isAtTable({ view }: DocsEditor): boolean {
  return tableAt(view.state) !== undefined
}

interface TableHere {
  align: 'left' | 'center' | 'right'
  isWhole: boolean
  /**
   * Null is a row that takes its height from its content.
   */
  heightTwips: number | null
  widthTwips?: number
  fill: string | null
  vAlign: 'top' | 'center' | 'bottom'
  /**
   * Empty when the lines of the cell fit none of the choices, or when it does not set all four
   * sides itself.
   */
  lines: CellLines | ''
}

/** Asked once more after the cursor has left the table. */
const NO_TABLE: TableHere = { align: 'left', isWhole: false, heightTwips: null, fill: null, vAlign: 'top', lines: '' }

/** Flat, so that the fields are drawn again only when one of them has changed. */
function tableHere(editor: DocsEditor): TableHere {
  const { view } = editor
  // Has to come before selectedRect, which works only with a selection inside a table.
  if (!isAtTable(editor)) return NO_TABLE
  const { table, map, top, left } = selectedRect(view.state)
  const row = table.child(top)
  // The map holds one position per grid slot, row after row: in a table 4 columns wide, top 2 and
  // left 1 is slot 9. A merged cell repeats its position in each slot it covers, so this also
  // finds a cell that spans several.
  const cell = table.nodeAt(map.map[top * map.width + left]!)
  const { vAlign = 'top', borders = {} } = (cell?.attrs.model ?? {}) as CellFields
  return {
    align: (table.attrs.model as TableFields).align ?? 'left',
    isWhole: row.attrs.cantSplit,
    heightTwips: row.attrs.heightTwips,
    widthTwips: (table.attrs.columns as number[])[left],
    fill: cell?.attrs.fill ?? null,
    vAlign,
    lines: linesOf(borders),
  }
}

function linesOf(borders: NonNullable<CellFields['borders']>): CellLines | '' {
  // Three outcomes per side: undefined when the cell says nothing about it, false when it says nil
  // or none, and true for a line.
  const has = (['top', 'bottom', 'left', 'right'] as const).map(side => borders[side] && !/^(?:nil|none)$/.test(borders[side].style))
  // A side the cell leaves open may get its line from elsewhere, so no claim is made about the
  // cell as a whole.
  if (has.includes(undefined)) return ''
  const [top, bottom, left, right] = has
  // Top and bottom with both sides give 'all', with neither 'horizontal', and with just one of
  // them ''. 'outside' does not come back from here, as one cell cannot tell the edge of a
  // selection.
  if (top && bottom) return left && right ? 'all' : left || right ? '' : 'horizontal'
  // Reached when top or bottom is missing: a lone left line gives '', and no line at all gives
  // 'none'.
  return has.some(Boolean) ? '' : 'none'
}

export function TableGroup({ desk: { editor, commands, format } }: GroupProps) {
  const t = useStrings(DOCS_STRINGS)
  const { align } = useStore(editor, () => tableHere(editor))
  // Comes from the format store and not from tableHere, and the checkbox runs the header-row
  // command as a toggle.
  const isHeaderRow = useStore(format, now => now.isHeaderRow)
  return (
    <>
      <span className="format-buttons">
        {STEPS.map(name => (
          <CommandIcon key={name} command={commands[name]} />
        ))}
      </span>
      <FieldGroup label={t('tablePlace')}>
        <Segments label={t('tablePlace')} value={align} options={placeOptions(t)} onPick={place => editor.run(setTablePlace(place))} />
      </FieldGroup>
      <Option>
        <Checkbox checked={isHeaderRow} onChange={() => commands['header-row'].run()} />
        {t('headerRow')}
      </Option>
    </>
  )
}

export function CellsGroup({ desk: { editor } }: GroupProps) {
  const t = useStrings(DOCS_STRINGS)
  // The values are those of the top left cell, even if the other selected cells differ. The
  // commands get only the new value and find the cells through the editor.
  const { fill, vAlign, lines, widthTwips, heightTwips, isWhole } = useStore(editor, () => tableHere(editor))
  // The entry for mixed lines is offered only while it is the current value, and picking it does
  // nothing because '' stops the handler. A row height of 0 is turned into null, the same as
  // clearing the field, so both make the height automatic again.
  return (
    <>
      <PanelRow>
        <FieldGroup label={t('cellColour')}>
          <ColourField
            label={t('cellColour')}
            groups={[{ label: t('cellColour'), columns: 8, colours: CELL_COLOURS }]}
            current={fill}
            none={{ label: t('none'), onPick: () => editor.run(setCellFill(null)) }}
            onPick={colour => editor.run(setCellFill(colour))}
            onPickOther={colour => editor.run(setCellFill(colour))}
          />
        </FieldGroup>
        <Field label={t('lines')}>
          <Dropdown
            ariaLabel={t('lines')}
            value={lines}
            options={[
              ...(lines === '' ? [{ value: '', label: t('linesOfTable') }] : []),
              ...Object.entries(LINES).map(([value, key]) => ({ value, label: t(key) })),
            ]}
            onPick={value => value && editor.run(setCellLines(value as CellLines, LINE))}
          />
        </Field>
      </PanelRow>
      <FieldGroup label={t('cellText')}>
        <Segments
          label={t('cellText')}
          value={vAlign}
          options={[
            { value: 'top', label: t('atTop') },
            { value: 'center', label: t('inMiddle') },
            { value: 'bottom', label: t('atBottom') },
          ]}
          onPick={place => editor.run(setCellPlace(place))}
        />
      </FieldGroup>
      <PanelRow>
        <Field label={t('columnWidth')}>
          <LengthField least={0.2} twips={widthTwips} onApply={width => editor.run(setColumnWidth(width))} />
        </Field>
        <Field label={t('rowHeight')}>
          <LengthField
            least={0}
            twips={heightTwips ?? undefined}
            placeholder={t('automatic')}
            onApply={height => editor.run(setRows({ heightTwips: height || null }))}
            onClear={() => editor.run(setRows({ heightTwips: null }))}
          />
        </Field>
      </PanelRow>
      <Option>
        <Checkbox checked={isWhole} onChange={event => editor.run(setRows({ cantSplit: event.target.checked }))} />
        {t('rowsWhole')}
      </Option>
    </>
  )
}
