// Stands in the place of a document that opens with a password only, until the right one is typed.

import { Lock } from 'lucide-react'
import { useEffect, useState, type FormEvent } from 'react'
import { useStrings } from '../../page/strings'
import { Button, PasswordField } from '../../page/ui'
import { keepKeysUntilActive, refuseKeys } from './focus-when-active'
import { EDITOR_STRINGS } from './strings'
import './notice.css'

export interface PasswordFormProps {
  /** The name of the document. */
  name: string
  /** Why the last password did not open the document. */
  error: string | undefined
  onPassword: (password: string) => Promise<void>
}

export function PasswordForm({ name, error, onPassword }: PasswordFormProps) {
  const t = useStrings(EDITOR_STRINGS)
  const [password, setPassword] = useState('')
  const [isBusy, setBusy] = useState(false)
  // What was typed for the document is no password.
  useEffect(() => {
    if (!isBusy) refuseKeys()
  }, [isBusy])
  const onSubmit = (event: FormEvent): void => {
    event.preventDefault()
    setBusy(true)
    keepKeysUntilActive()
    void onPassword(password).finally(() => setBusy(false))
  }
  return (
    <form className="editor-notice" onSubmit={onSubmit}>
      <Lock aria-hidden />
      <p id="password-reason">{t('passwordNeeded', { name })}</p>
      <div className="password-row">
        <PasswordField
          isRefused={error !== undefined && !isBusy}
          autoFocus
          aria-label={t('password')}
          aria-describedby="password-reason password-error"
          value={password}
          onChange={event => setPassword(event.target.value)}
        />
        <Button look="primary" type="submit" disabled={isBusy || password === ''}>
          {t('open')}
        </Button>
      </div>
      <p id="password-error" role="alert" className="password-error">
        {error}
      </p>
    </form>
  )
}
