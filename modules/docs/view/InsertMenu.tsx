// Whatever people put into a document: what speaks of something on the left, what is something on the right.

import { Plus } from 'lucide-react'
import { useStrings } from '../../../page/strings'
import { MenuButton, MenuLine, ToolbarButton } from '../../../page/ui'
import { CommandItem } from '../../editor'
import { DOCS_STRINGS } from '../strings'
import type { DocsCommands } from '../desk/commands'

/** Columns, their groups, and the commands in these. */
const PLACES: readonly (readonly (readonly (keyof DocsCommands)[])[])[] = [
  [
    ['insert-comment', 'insert-footnote', 'insert-endnote'],
    ['insert-link', 'insert-reference', 'insert-bookmark'],
    ['insert-contents', 'insert-citation', 'insert-bibliography'],
  ],
  [
    ['insert-image', 'insert-text-box', 'insert-chart', 'insert-equation', 'draw-ink'],
    ['edit-header', 'edit-footer', 'insert-page-number', 'insert-page-of-pages'],
    ['insert-page-break', 'insert-column-break', 'insert-section-break'],
  ],
]

export function InsertMenu({ commands }: { commands: DocsCommands }) {
  const t = useStrings(DOCS_STRINGS)
  return (
    <MenuButton label={t('insert')} button={<ToolbarButton icon={<Plus />} label={t('insert')} hasWord />}>
      <div className="insert-columns">
        {PLACES.map((groups, column) => (
          <div key={column}>
            {groups.map((group, index) => (
              <div key={group[0]}>
                {index > 0 && <MenuLine />}
                {group.map(name => (
                  <CommandItem key={name} command={commands[name]} />
                ))}
              </div>
            ))}
          </div>
        ))}
      </div>
    </MenuButton>
  )
}
