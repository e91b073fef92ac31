// The clauses, headings, notes and bookmarks of the document, at the cursor: type "6.2" or a word, and Enter puts the reference there.

import { useState } from 'react'
import { useStrings } from '../../../page/strings'
import { DOCS_STRINGS } from '../strings'
import type { DocsDesk } from '../desk/desk'
import { CursorPopover } from './CursorPopover'
import { SearchList } from './SearchList'
import { findTargets, insertReference, referenceTargets } from '../editing/references/targets'

export function ReferencePopover({ editor, actions, onClose }: DocsDesk & { onClose: () => void }) {
  const t = useStrings(DOCS_STRINGS)
  const [targets] = useState(() => referenceTargets(editor))
  return (
    <CursorPopover editor={editor} label={t('crossReference')} onClose={onClose}>
      <SearchList
        label={t('findTarget')}
        find={text => findTargets(targets, text)}
        keyOf={({ kind, at, noteAt, number }) => `${kind}-${noteAt ?? at}-${number}`}
        nothing={t('noTargets')}
        onPick={target => {
          onClose()
          actions.run(insertReference(target))
        }}
      >
        {({ kind, number, words }) => (
          <>
            {number && <strong>{number}</strong>}
            <span dir="auto">{words}</span>
            {kind !== 'clause' && kind !== 'caption' && <small>{t(kind === 'heading' ? 'headingTarget' : kind)}</small>}
          </>
        )}
      </SearchList>
    </CursorPopover>
  )
}
