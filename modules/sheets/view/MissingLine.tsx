// Says what the user would miss without a word.

import { useState } from 'react'
import type { WorkbookWarning } from '../../../main/xlsx/contract'
import { useStrings } from '../../../page/strings'
import { MessageLine } from '../../editor'
import { SHEETS_STRINGS, type SheetsKey } from '../strings'

/**
 * Turns the warnings of an opened workbook into one message that the user can close. A warning is
 * looked up in two tables: what LOST knows is joined into a list inside a single sentence, while
 * what SENTENCES knows has a sentence of its own. When both find something, the list is what is
 * shown.
 */
const SENTENCES: Partial<Record<WorkbookWarning, SheetsKey>> = {
  'rules-not-shown': 'rulesNotShown',
  'cells-not-shown': 'cellsNotShown',
  'texts-lost': 'textsLost',
  'pictures-damaged': 'lacksPictures',
  'content-lost': 'lacksContent',
}

/** What old workbooks held. */
const LOST: Partial<Record<WorkbookWarning, SheetsKey>> = {
  'rules-lost': 'conditionalFormats',
  'validations-lost': 'allowedValues',
  'charts-lost': 'chart',
  'shapes-lost': 'shape',
  'pivot-tables-lost': 'pivotTable',
  'macros-lost': 'macros',
  'links-lost': 'linksToWorkbooks',
}

export function MissingLine({ warnings }: { warnings: readonly WorkbookWarning[] }) {
  const t = useStrings(SHEETS_STRINGS)
  const [isRead, setRead] = useState(false)
  // A warning without an entry gives an empty array, which flatMap drops: 'charts-lost' with
  // 'rules-not-shown' gives lost ['chart'] and told ['rulesNotShown'].
  const lost = warnings.flatMap(warning => LOST[warning] ?? [])
  const told = warnings.flatMap(warning => SENTENCES[warning] ?? [])
  // Closing lasts as long as the component is mounted, even if other warnings come in.
  if (isRead || lost.length + told.length === 0) return null
  return (
    <MessageLine button={{ label: t('close'), onClick: () => setRead(true) }}>
      {lost.length > 0 ? t('notTakenOver', { things: lost.map(key => t(key)).join(', ') }) : told.map(key => t(key)).join(' ')}
    </MessageLine>
  )
}
