// The panel beside the cells. A new one is a line here and a name in `view-state`.

import {
  ArrowDownAZ,
  ChartColumn,
  Image,
  ListChecks,
  Lock,
  PaintbrushVertical,
  Palette,
  Printer,
  Shapes,
  SlidersHorizontal,
  TableProperties,
  Tags,
  Trash2,
} from 'lucide-react'
import { Fragment, type ReactNode } from 'react'
import { isExtendedChart } from '../../../main/charts/read'
import { useStrings } from '../../../page/strings'
import { IconButton } from '../../../page/ui'
import { SidePanel, useStore } from '../../editor'
import { SHEETS_STRINGS, type SheetsKey } from '../strings'
import type { Desk } from '../desk/desk'
import type { PanelName } from '../desk/view-state'
import { CellFormatPanel } from './cell-format/CellFormatPanel'
import { mayChange } from './change'
import { RulesPanel } from './conditional-formats/RulesPanel'
import { changeDrawing, selectedDrawing } from './drawings/add-drawing'
import { ChartPanel } from './drawings/ChartPanel'
import { ObjectPanel } from './drawings/ObjectPanel'
import type { Drawing } from '../model/features/drawings'
import { NamesPanel } from './names/NamesPanel'
import { PagePanel } from './page-setup/PagePanel'
import { PivotPanel, usePivotHere } from './pivot-tables/PivotPanel'
import type { SheetPivot } from '../model/features/pivot-tables'
import { ProtectionPanel } from './protection/ProtectionPanel'
import { SortPanel } from './sorting/SortPanel'
import { ThemePanel } from './theme/ThemePanel'
import { ValidationPanel } from './validation/ValidationPanel'
import './panels.css'

/**
 * `title` is a key and not a text: the panel translates it once for its label and once for its
 * head.
 */
interface Panel {
  title: SheetsKey
  icon: ReactNode
  content: ReactNode
  /** For what can be taken off the sheet. */
  onRemove?: () => void
}

export function FeaturePanel({ desk, name }: { desk: Desk; name: PanelName }) {
  const t = useStrings(SHEETS_STRINGS)
  // The selector leaves the snapshot aside and asks the editor itself. It runs again when the
  // editor's store tells of a change.
  const drawing = useStore(desk.editor, () => selectedDrawing(desk.editor))
  // Called whatever the name is, as a hook must not depend on a condition, though only "format"
  // uses the answer.
  const pivot = usePivotHere(desk)
  // Used as the key of the content: on another sheet the content is built anew, so half-typed
  // fields and open rows do not carry over.
  const sheetId = useStore(desk.editor, snapshot => snapshot.sheetId)
  // Only "format" depends on the selection. The other panels are chosen by their name alone and
  // have no `onRemove`, so they show no button for it.
  const { title, icon, content, onRemove } = name === 'format' ? formatPanel(desk, drawing, pivot) : panelOf(desk, name)
  return (
    <SidePanel
      label={t(title)}
      head={
        <>
          {icon}
          {t(title)}
        </>
      }
      buttons={onRemove && <IconButton size="small" icon={<Trash2 />} label={t('remove')} shortcut="Delete" onClick={onRemove} />}
      onClose={() => desk.view.change({ panel: undefined })}
    >
      {/* What is open in a panel belongs to its sheet. */}
      <Fragment key={sheetId}>{content}</Fragment>
    </SidePanel>
  )
}

/**
 * With "format" excluded the switch covers all names. A new name in `PanelName` without a case
 * here makes the function end without a panel, which the type check reports.
 */
function panelOf(desk: Desk, name: Exclude<PanelName, 'format'>): Panel {
  switch (name) {
    case 'names':
      return { title: 'names', icon: <Tags />, content: <NamesPanel desk={desk} /> }
    case 'rules':
      return {
        title: 'conditionalFormats',
        icon: <PaintbrushVertical />,
        content: <RulesPanel desk={desk} />,
      }
    case 'validation':
      return { title: 'allowedValues', icon: <ListChecks />, content: <ValidationPanel desk={desk} /> }
    case 'sort':
      return { title: 'sort', icon: <ArrowDownAZ />, content: <SortPanel desk={desk} /> }
    case 'page':
      return { title: 'pagePreview', icon: <Printer />, content: <PagePanel desk={desk} /> }
    case 'theme':
      return { title: 'theme', icon: <Palette />, content: <ThemePanel desk={desk} /> }
    case 'protection':
      return { title: 'protection', icon: <Lock />, content: <ProtectionPanel desk={desk} /> }
  }
}

/** "Format" shows what is selected. */
function formatPanel(desk: Desk, drawing: Drawing | undefined, pivot: SheetPivot | undefined): Panel {
  // The order decides: a pivot table comes before a selected drawing, and the plain cells come
  // last. The key is the table's path, so moving from one pivot table to another starts the panel
  // afresh.
  if (pivot)
    return { title: 'pivotTable', icon: <TableProperties />, content: <PivotPanel key={pivot.record.path} desk={desk} pivot={pivot} /> }
  // Cells get no `onRemove`, as they cannot be taken off the sheet as a drawing can.
  if (!drawing) return { title: 'cells', icon: <SlidersHorizontal />, content: <CellFormatPanel desk={desk} /> }
  const { chart, id } = drawing
  const onRemove = (): void => {
    // Answering undefined in place of a changed drawing takes it off the sheet. `mayChange` is
    // asked at the click, not when the panel is drawn, so it goes by the state of that moment.
    if (mayChange(desk)) changeDrawing(desk.editor, id, () => undefined)
  }
  if (chart) {
    // Only a chart that has kept its XML can be of the extended kind. One without `chartXml` is
    // never fixed.
    const isFixed = drawing.chartXml !== undefined && isExtendedChart(drawing.chartXml)
    // The key is the drawing's id: with another chart selected, the fields start from that chart's
    // values.
    const content = <ChartPanel key={id} desk={desk} id={id} chart={chart} isFixed={isFixed} />
    return { title: 'chart', icon: <ChartColumn />, content, onRemove }
  }
  const content = <ObjectPanel key={id} desk={desk} drawing={drawing} />
  // Whatever is neither a chart nor an image goes by the name of a shape. Both share the same
  // content, so only title and icon differ.
  return drawing.kind === 'image'
    ? { title: 'picture', icon: <Image />, content, onRemove }
    : { title: 'shape', icon: <Shapes />, content, onRemove }
}
