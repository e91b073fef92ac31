import { useStrings } from '../../../page/strings'
import type { DocumentWork } from '../document-work'
import { useStore } from '../store'
import { EDITOR_STRINGS } from '../strings'
import { MessageLine } from './MessageLine'

/** Until the document is saved: its changes come from a recovery copy. */
export function RestoredLine({ work }: { work: Pick<DocumentWork<never>, 'store' | 'save'> }) {
  const t = useStrings(EDITOR_STRINGS)
  const isShown = useStore(work.store, ({ isRestored, isUnsaved }) => isRestored && isUnsaved)
  return isShown && <MessageLine button={{ label: t('save'), onClick: () => void work.save() }}>{t('restored')}</MessageLine>
}
