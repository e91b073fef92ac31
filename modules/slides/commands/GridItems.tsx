// What can be done with the rows, columns and merged cells of a table.

import { useStrings } from '../../../page/strings'
import { MenuItem } from '../../../page/ui'
import type { GridCommand } from '../editing/table-edits'
import { SLIDES_STRINGS } from '../strings'

export function GridItems({ commands }: { commands: readonly GridCommand[] }) {
  const t = useStrings(SLIDES_STRINGS)
  return commands.map(({ text, run, isUsable = true }) => (
    <MenuItem key={text} isDisabled={!isUsable} onPick={run}>
      {t(text)}
    </MenuItem>
  ))
}
