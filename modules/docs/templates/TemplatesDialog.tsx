// The user's templates: a press begins a new document with one. The menu of each changes it.

import { Ellipsis } from 'lucide-react'
import { useState } from 'react'
import type { FileTemplateEntry } from '../../../main/service/records/file-templates'
import { useStrings } from '../../../page/strings'
import { Button, ConfirmDialog, Dialog, IconButton, Loading, MenuButton, MenuItem, MenuLine, MenuSwitch } from '../../../page/ui'
import { TEMPLATE_STRINGS } from './strings'
import type { DocsDesk } from '../desk/desk'
import { SignInFirst } from './SignInFirst'
import { TemplateForm } from './TemplateForm'
import { useTemplateWork } from './use-template-work'
import { useTemplates } from './use-templates'
import { CATEGORY_KEYS } from './words'
import './templates.css'

type Step = { kind: 'details' | 'remove'; template: FileTemplateEntry }

export function TemplatesDialog({ api, onClose }: DocsDesk & { onClose: () => void }) {
  const t = useStrings(TEMPLATE_STRINGS)
  const { templates, failure, load } = useTemplates(api)
  const { error = failure, isBusy, run } = useTemplateWork()
  const [step, setStep] = useState<Step>()
  const back = (): void => setStep(undefined)

  if (step?.kind === 'remove') {
    const { id, title } = step.template
    return (
      <ConfirmDialog
        title={t('templateRemoveTitle', { title })}
        cancelLabel={t('cancel')}
        confirmLabel={t('remove')}
        isDangerous
        onCancel={back}
        onConfirm={() => {
          back()
          void run(() => api.removeFileTemplate(id))
        }}
      >
        {t('templateRemoveBody')}
      </ConfirmDialog>
    )
  }
  if (step) {
    const { id } = step.template
    return (
      <TemplateForm
        title="templateDetails"
        first={step.template}
        error={error}
        isBusy={isBusy}
        onCancel={back}
        onSubmit={async input => {
          if (await run(() => api.updateFileTemplate(id, input))) back()
        }}
      />
    )
  }

  const open = async (id: string): Promise<void> => {
    if (!isBusy && (await run(() => api.openFromFileTemplate(id)))) onClose()
  }
  const edit = async (id: string): Promise<void> => {
    if (await run(() => api.editFileTemplate(id))) onClose()
  }
  const add = async (): Promise<void> => {
    const added = await run(() => api.addFileTemplate({}))
    // The template has the file's name until now.
    if (added) setStep({ kind: 'details', template: { ...added, isDefault: false } })
  }
  const isSignedOut = error === 'templateNotSignedIn'
  return (
    <Dialog
      title={t('newFromTemplate')}
      onClose={onClose}
      actions={
        <>
          {!isSignedOut && (
            <Button disabled={isBusy} onClick={() => void add()}>
              {t('templateAdd')}
            </Button>
          )}
          <Button onClick={onClose}>{t('close')}</Button>
        </>
      }
    >
      {isSignedOut && <SignInFirst api={api} />}
      {error && !isSignedOut && (
        <div className="template-problem">
          <p className="template-error" role="alert">
            {t(error)}
          </p>
          {failure && <Button onClick={load}>{t('tryAgain')}</Button>}
        </div>
      )}
      {!templates && !error && <Loading />}
      {templates?.length === 0 && <p className="template-none">{t('templatesEmpty')}</p>}
      <ul className="template-list" aria-busy={isBusy}>
        {templates?.map((template, index) => {
          const { id, title, description, category, isDefault } = template
          return (
            <li key={id}>
              <button type="button" autoFocus={index === 0} onClick={() => void open(id)}>
                <strong dir="auto">{title}</strong>
                <small dir="auto">{[t(CATEGORY_KEYS[category]), description].filter(Boolean).join(' · ')}</small>
              </button>
              {isDefault && <span className="template-default">{t('templateIsDefault')}</span>}
              <MenuButton align="end" button={<IconButton icon={<Ellipsis />} label={t('templateActions', { title })} />}>
                <MenuSwitch isOn={isDefault} onSwitch={isOn => void run(() => api.setDefaultFileTemplate(isOn ? id : null))}>
                  {t('templateSetDefault')}
                </MenuSwitch>
                <MenuLine />
                <MenuItem onPick={() => void edit(id)}>{t('templateEdit')}</MenuItem>
                <MenuItem onPick={() => setStep({ kind: 'details', template })}>{`${t('templateDetails')}…`}</MenuItem>
                <MenuItem tone="danger" onPick={() => setStep({ kind: 'remove', template })}>
                  {`${t('remove')}…`}
                </MenuItem>
              </MenuButton>
            </li>
          )
        })}
      </ul>
    </Dialog>
  )
}
