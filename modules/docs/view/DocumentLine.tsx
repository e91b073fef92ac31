// The one line above the pages: what is special about the document, and what can be done about it.

import { useStrings } from '../../../page/strings'
import { MessageLine, WorkLine, useStore } from '../../shared'
import type { DocsEditor } from '../editing/editor'
import { DOCS_STRINGS } from '../strings'
import type { DocsSession } from './session'

/** What has become of the user's work comes before what the document allows. */
export function DocumentLine({ session, editor }: { session: DocsSession; editor: DocsEditor | undefined }) {
  const t = useStrings(DOCS_STRINGS)
  const saysOfWork = useStore(
    session.work.store,
    ({ failure, isRestored, isUnsaved }) => failure !== undefined || (isRestored && isUnsaved),
  )
  if (saysOfWork) return <WorkLine work={session.work} />
  return editor?.isReadOnly && <MessageLine>{t('readOnly')}</MessageLine>
}
