// Asks for the password that protects a document against changes or reading: for the one that is there, or for a new one, which is typed twice.

import { useState } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, FormDialog, PasswordField, TextField } from '../../../page/ui'
import { DOCS_STRINGS } from '../strings'

export interface PasswordDialogProps {
  title: string
  note: string
  isNew?: boolean
  /** False when it is not the right one, or could not be set. */
  onPassword: (password: string) => Promise<boolean>
  /** Missing where there is none to take away. */
  onRemove?: () => Promise<boolean>
  onClose: () => void
}

export function PasswordDialog({ title, note, isNew = false, onPassword, onRemove, onClose }: PasswordDialogProps) {
  const t = useStrings(DOCS_STRINGS)
  const [password, setPassword] = useState('')
  const [repeated, setRepeated] = useState('')
  const [isBusy, setBusy] = useState(false)
  const [isRefused, setRefused] = useState(false)
  const end = async (answer: Promise<boolean>): Promise<void> => {
    setBusy(true)
    const isDone = await answer.catch(() => false)
    setBusy(false)
    setRefused(!isDone)
    if (isDone) onClose()
  }
  const isSame = !isNew || password === repeated
  return (
    <FormDialog
      title={title}
      cancelLabel={t('cancel')}
      submitLabel={t('apply')}
      isIncomplete={isBusy || password === '' || !isSame}
      moreActions={onRemove && <Button onClick={() => void end(onRemove())}>{t('removePassword')}</Button>}
      onCancel={onClose}
      onSubmit={() => void end(onPassword(password))}
    >
      <p>{note}</p>
      <label>
        {t('password')}
        <PasswordField
          isRefused={isRefused && !isBusy}
          autoFocus
          autoComplete="off"
          value={password}
          onChange={event => setPassword(event.target.value)}
        />
      </label>
      {isNew && (
        <label>
          {t('repeatPassword')}
          <TextField type="password" autoComplete="off" value={repeated} onChange={event => setRepeated(event.target.value)} />
        </label>
      )}
      {isRefused && <p role="alert">{isNew ? t('passwordNotSet') : t('wrongPassword')}</p>}
    </FormDialog>
  )
}
