// The one line above the pages: what is special about the document, and what can be done about it.

import { useState } from 'react'
import type { DocsApi } from '../../../bridge'
import { useStrings } from '../../../page/strings'
import { MessageLine, WorkLine, usePageTitle, useStore } from '../../editor'
import type { DocsEditor } from '../editing/editor'
import { PROTECTED } from '../editing/permissions'
import { PasswordDialog } from '../format/PasswordDialog'
import { isPassword } from '../format/ProtectionGroup'
import { DOCS_STRINGS } from '../strings'
import type { DocsSession } from '../desk/session'

export interface DocumentLineProps {
  api: DocsApi
  session: DocsSession
  /** Missing until the document has opened. */
  editor: DocsEditor | undefined
  onShowProtection: () => void
}

/** What has become of the user's work comes before what the document allows. */
export function DocumentLine({ api, session, editor, onShowProtection }: DocumentLineProps) {
  const t = useStrings(DOCS_STRINGS)
  const saysOfWork = useStore(
    session.work.store,
    ({ failure, isRestored, isUnsaved }) => failure !== undefined || (isRestored && isUnsaved),
  )
  usePageTitle(session.work)
  if (saysOfWork) return <WorkLine work={session.work} />
  return (
    editor && (
      <>
        {editor.shown.isMended && <MessageLine>{t('lacksContent')}</MessageLine>}
        {editor.shown.damagedPictures && <MessageLine>{t('lacksPictures')}</MessageLine>}
        <ProtectionLine api={api} editor={editor} onShowProtection={onShowProtection} />
      </>
    )
  )
}

function ProtectionLine({ api, editor, onShowProtection }: Pick<DocumentLineProps, 'api' | 'onShowProtection'> & { editor: DocsEditor }) {
  const t = useStrings(DOCS_STRINGS)
  const { isOnlyRead, freedom } = useStore(editor, () => ({ isOnlyRead: editor.isOnlyRead, freedom: editor.freedom }))
  const [isAsking, setAsking] = useState(false)
  const { writeProtection, isCutOff, isSigned } = editor.shown
  const words = PROTECTED[freedom]
  if (!isOnlyRead) return words && <MessageLine button={{ label: t('protection'), onClick: onShowProtection }}>{t(words)}</MessageLine>
  const hasPassword = writeProtection?.hash !== undefined
  return (
    <>
      <MessageLine
        button={
          hasPassword
            ? { label: `${t('enterPassword')}…`, onClick: () => setAsking(true) }
            : { label: t('editAnyway'), onClick: () => editor.startEditing() }
        }
      >
        {t(isCutOff ? 'cutOff' : hasPassword ? 'onlyReadPassword' : isSigned ? 'signed' : 'onlyReadAdvised')}
      </MessageLine>
      {isAsking && (
        <PasswordDialog
          title={t('enterPassword')}
          note={t('onlyReadPassword')}
          onPassword={async password => {
            const isRight = await isPassword(api, password, writeProtection ?? {})
            if (isRight) editor.startEditing()
            return isRight
          }}
          onClose={() => setAsking(false)}
        />
      )}
    </>
  )
}
