// Makes a template of the open document, and then shows it among the others.

import { useRef } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, Dialog } from '../../../page/ui'
import type { DocsDesk } from '../desk/desk'
import { SignInFirst } from './SignInFirst'
import { TEMPLATE_STRINGS } from './strings'
import { TemplateForm } from './TemplateForm'
import { useTemplateWork } from './use-template-work'
import { useTemplates } from './use-templates'

export function SaveTemplateDialog({ api, session, view, onClose }: DocsDesk & { onClose: () => void }) {
  const t = useStrings(TEMPLATE_STRINGS)
  const { failure } = useTemplates(api)
  const { error, isBusy, run } = useTemplateWork()
  const note = useRef<HTMLDivElement>(null)
  if (failure === 'templateNotSignedIn') {
    return (
      // Whoever has begun to type a name would press the first button with the next blank.
      <Dialog title={t('saveAsTemplate')} onClose={onClose} initialFocus={note} actions={<Button onClick={onClose}>{t('close')}</Button>}>
        <div ref={note} className="template-note" tabIndex={-1}>
          <SignInFirst api={api} />
        </div>
      </Dialog>
    )
  }
  return (
    <TemplateForm
      title="saveAsTemplate"
      first={{ title: session.title, description: '', category: 'contract', kind: null }}
      hint="templateIsCopy"
      error={error}
      isBusy={isBusy}
      onCancel={onClose}
      onSubmit={async input => {
        const added = await run(async () => {
          await api.beginFileTemplate()
          // The template is made of the file.
          const { isUnsaved, path } = session.work.state
          const isSaved = (!isUnsaved && path !== null) || (await session.work.save())
          return isSaved ? api.addFileTemplateFromTab(input) : { ok: false, code: 'no-file' }
        })
        if (added) view.change({ dialog: 'templates' })
      }}
    />
  )
}
