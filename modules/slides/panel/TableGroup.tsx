// Rows and columns of the table, at the cell that is written in, or at the end.

import { useStrings } from '../../../page/strings'
import { Button, Checkbox, ColourField, FieldGroup, Option, PanelGroup, PanelRow } from '../../../page/ui'
import { useStore } from '../../shared'
import { editSelected } from '../deck/text-formats'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import type { SlidesDesk } from '../view/desk'
import { slidePalette } from '../view/palette'

export function TableGroup({ desk: { editor, text } }: { desk: SlidesDesk }) {
  const t = useStrings(SLIDES_STRINGS)
  const cell = useStore(text.store, snapshot => snapshot.text?.cell)
  const [found] = editor.selection
  if (found?.node.type !== 'table') return null
  const last = { row: found.node.gridY.length - 2, col: found.node.gridX.length - 2 }
  const { row, col } = cell ?? last
  const change = async (kind: string, index: number, before?: boolean): Promise<void> => {
    await text.settle()
    text.close()
    await editSelected(editor, { op: 'tableStructure', kind, index, ...(before !== undefined && { before }) })
  }
  const button = (key: SlidesKey, kind: string, index: number, before?: boolean, isPossible = true) => (
    <Button size="small" disabled={!isPossible} onClick={() => void change(kind, index, before)}>
      {t(key)}
    </Button>
  )
  const { firstRow, bandRow } = found.node.styleFlags
  const style = (edit: object): void => void editSelected(editor, { op: 'setTableStyle', edit })
  const here = found.node.cells.find(one => one.row === row && one.col === col)
  return (
    <>
      <PanelGroup title={t('table')}>
        <PanelRow>
          <Option>
            <Checkbox checked={firstRow} onChange={() => style({ firstRow: !firstRow })} />
            {t('headingRow')}
          </Option>
          <Option>
            <Checkbox checked={bandRow} onChange={() => style({ bandRow: !bandRow })} />
            {t('stripedRows')}
          </Option>
        </PanelRow>
        {cell && (
          <FieldGroup label={t('cellFill')}>
            <ColourField
              label={t('cellFill')}
              groups={slidePalette(editor, t)}
              current={here?.fill.kind === 'solid' ? here.fill.color.slice(0, 7).toUpperCase() : null}
              none={{ label: t('noFill'), onPick: () => style({ shadingColor: 'none', cells: [cell] }) }}
              onPick={shadingColor => style({ shadingColor, cells: [cell] })}
              onPickOther={hex => style({ shadingColor: `#${hex}`, cells: [cell] })}
            />
          </FieldGroup>
        )}
      </PanelGroup>
      <PanelGroup title={t('rowsAndColumns')}>
        <PanelRow>
          {button('rowAbove', 'insert-row', row, true)}
          {button('rowBelow', 'insert-row', row, false)}
        </PanelRow>
        <PanelRow>
          {button('columnBefore', 'insert-col', col, true)}
          {button('columnBehind', 'insert-col', col, false)}
        </PanelRow>
        <PanelRow>
          {button('deleteRow', 'delete-row', row, undefined, last.row > 0)}
          {button('deleteColumn', 'delete-col', col, undefined, last.col > 0)}
        </PanelRow>
      </PanelGroup>
    </>
  )
}
