import { useStrings } from '../../../page/strings'
import type { DocumentWork } from '../document-work'
import { useStore } from '../store'
import { EDITOR_STRINGS } from '../strings'
import { MessageLine } from './MessageLine'

/** Says what has become of the user's changes, where that is out of the ordinary: they come from a recovery copy, or could not be saved. */
export function WorkLine({ work }: { work: Pick<DocumentWork<never>, 'store' | 'save' | 'saveAs'> }) {
  const t = useStrings(EDITOR_STRINGS)
  const { failure, isRestored, isUnsaved } = useStore(work.store, state => state)
  if (failure !== undefined) {
    return (
      <MessageLine isFailure button={{ label: `${t('saveAs')}…`, onClick: () => void work.saveAs() }}>
        {t('notSaved', { error: failure })}
      </MessageLine>
    )
  }
  return (
    isRestored && isUnsaved && <MessageLine button={{ label: t('save'), onClick: () => void work.save() }}>{t('restored')}</MessageLine>
  )
}
