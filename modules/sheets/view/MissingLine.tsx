// Says what the user would miss without a word.

import { useState } from 'react'
import type { WorkbookWarning } from '../../../main/xlsx/contract'
import { useStrings } from '../../../page/strings'
import { MessageLine } from '../../shared'
import { SHEETS_STRINGS, type SheetsKey } from '../strings'

const LOST: Record<WorkbookWarning, SheetsKey | undefined> = {
  'rules-not-shown': undefined,
  'cells-not-shown': undefined,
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
  if (isRead || warnings.length === 0) return null
  const lost = warnings.flatMap(warning => LOST[warning] ?? [])
  const kept = t(warnings.includes('cells-not-shown') ? 'cellsNotShown' : 'rulesNotShown')
  return (
    <MessageLine button={{ label: t('close'), onClick: () => setRead(true) }}>
      {lost.length > 0 ? t('notTakenOver', { things: lost.map(key => t(key)).join(', ') }) : kept}
    </MessageLine>
  )
}
