import type { ReactNode } from 'react'
import { useStrings } from '../../../page/strings'
import { useStore } from '../../shared'
import { DOCS_STRINGS } from '../strings'
import type { GroupProps } from './group'

/** Fields about pages: they belong to the last section, and are grey while the cursor is in another. */
export function LastSection({ desk: { editor }, children }: GroupProps & { children: ReactNode }) {
  const t = useStrings(DOCS_STRINGS)
  const isHere = useStore(editor, () => editor.isInLastSection)
  return (
    <fieldset className="section-fields" disabled={!isHere} data-tip={isHere ? undefined : t('lastSectionOnly')}>
      {children}
    </fieldset>
  )
}
