// Makes a template of the open document, and then shows it among the others.

import type { DocsDesk } from '../desk/desk'
import { TemplateForm } from './TemplateForm'
import { useTemplateWork } from './use-template-work'

export function SaveTemplateDialog({ api, session, view, onClose }: DocsDesk & { onClose: () => void }) {
  const { error, isBusy, run } = useTemplateWork()
  return (
    <TemplateForm
      title="saveAsTemplate"
      first={{ title: session.title, description: '', category: 'contract', kind: null }}
      hint="templateIsCopy"
      error={error}
      isBusy={isBusy}
      onSignIn={error === 'templateNotSignedIn' ? () => void api.openAssistantSettings() : undefined}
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
