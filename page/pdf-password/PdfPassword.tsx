// The box that asks for the password of a PDF that becomes a document of another kind.

import { Eye, EyeOff } from 'lucide-react'
import { useEffect, useRef, useState, type FormEvent } from 'react'
import type { PdfPasswordApi } from '../../bridge'
import type { PdfPasswordState } from '../../main/hosts/pdf/export/channels'
import { Button, IconButton, TextField } from '../ui'
import './pdf-password.css'

/**
 * Holds what is typed and whether it can be read; how far the check has come is told by the host
 * through onState. `initial` counts for the first render alone.
 */
export function PdfPassword({ api, initial }: { api: PdfPasswordApi; initial: PdfPasswordState }) {
  const [state, setState] = useState(initial)
  const [password, setPassword] = useState('')
  const [isShown, setShown] = useState(false)
  const field = useRef<HTMLInputElement>(null)
  // `retry` speaks of the last answer and may still be true while the next password is checked, so
  // the box shows a refusal only when `busy` is false. The selection below depends on both: after
  // a second refusal `retry` need not have changed, but `busy` has.
  const { fileName, retry, busy, strings } = state
  // What onState returns becomes the effect's cleanup.
  useEffect(() => api.onState(setState), [api])
  // A refused password is typed anew.
  useEffect(() => field.current?.select(), [retry, busy])
  const submit = (event: FormEvent): void => {
    // Otherwise the browser would send the form itself and load the page anew.
    event.preventDefault()
    // The same condition disables the button; here it also holds for any other way to submit.
    // Nothing changes in the page until the host sends a new state.
    if (!busy && password !== '') api.submit(password)
  }
  return (
    <form className="pdf-password" onSubmit={submit} onKeyDown={({ key }) => key === 'Escape' && api.cancel()}>
      <p id="prompt">{strings.prompt}</p>
      <p className="pdf-password-name">{fileName}</p>
      <label htmlFor="password">{strings.label}</label>
      <div className="pdf-password-row">
        <TextField
          id="password"
          ref={field}
          type={isShown ? 'text' : 'password'}
          autoFocus
          readOnly={busy}
          placeholder={strings.placeholder}
          aria-describedby="prompt notice"
          aria-invalid={retry && !busy}
          value={password}
          onChange={event => setPassword(event.target.value)}
        />
        <IconButton
          icon={isShown ? <EyeOff /> : <Eye />}
          label={isShown ? strings.hide : strings.show}
          onClick={() => setShown(!isShown)}
        />
      </div>
      <p id="notice" role="alert" data-is-refusal={retry && !busy}>
        {busy ? strings.verifying : retry && strings.retryPrompt}
      </p>
      <div className="pdf-password-actions">
        <Button onClick={() => api.cancel()}>{strings.cancel}</Button>
        <Button look="primary" type="submit" disabled={busy || password === ''}>
          {strings.ok}
        </Button>
      </div>
    </form>
  )
}
