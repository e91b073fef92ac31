// The address of the service. One where the service does not answer is not kept, since the change signs this computer out.

import { useId, useState, type FormEvent } from 'react'
import { BUILD_BRAND } from '../../../common'
import { useI18n } from '../strings'
import { Button, TextField, showMessage } from '../../ui'
import { useAnswer } from './use-answer'

interface Check {
  /** The answer holds for this address alone, whatever was typed since. */
  address: string
  result?: 'ok' | 'bad'
}

export interface ServerAddress {
  /** What is typed, without blanks around it. */
  address: string
  typed: string
  type: (text: string) => void
  isChanged: boolean
  isSaving: boolean
  isChecking: boolean
  result?: 'ok' | 'bad'
  test: () => Promise<boolean>
  /** False when the service does not answer there, or the address could not be kept. */
  save: () => Promise<boolean>
}

export function useServerAddress(): ServerAddress {
  const { t } = useI18n()
  const [saved, setSaved] = useAnswer('', () => kestroServer.get())
  const [typed, setTyped] = useState<string>()
  const [check, setCheck] = useState<Check>()
  const [isSaving, setSaving] = useState(false)
  const address = (typed ?? saved).trim()
  const shown = check?.address === address ? check : undefined
  const isChecking = shown !== undefined && !shown.result

  const test = async (): Promise<boolean> => {
    setCheck({ address })
    const isGood = await kestroServer.test(address)
    setCheck(known => (known?.address === address ? { address, result: isGood ? 'ok' : 'bad' } : known))
    return isGood
  }
  const save = async (): Promise<boolean> => {
    setSaving(true)
    try {
      // Without an address the brand's own server counts again.
      if (address && !(await test())) return false
      setSaved(await kestroServer.set(address))
      setTyped(undefined)
      setCheck(undefined)
      return true
    } catch (error) {
      console.error('The address could not be saved.', error)
      showMessage(t('ktDocSaveFailed'))
      return false
    } finally {
      setSaving(false)
    }
  }
  const isChanged = comparable(address) !== comparable(saved)
  return { address, typed: typed ?? saved, type: setTyped, isChanged, isSaving, isChecking, result: shown?.result, test, save }
}

export function ServerSetting({ server }: { server: ServerAddress }) {
  const { t } = useI18n()
  const id = useId()
  const { address, typed, type, isChanged, isSaving, isChecking, result, test, save } = server
  const onSubmit = (event: FormEvent): void => {
    event.preventDefault()
    void save()
  }
  return (
    <form className="settings-block" onSubmit={onSubmit}>
      <label className="settings-label" htmlFor={id}>
        {t('ktServerLabel')}
      </label>
      <p className="settings-hint">{t('ktServerHint')}</p>
      <div className="settings-field">
        <TextField
          id={id}
          value={typed}
          placeholder={BUILD_BRAND.apiBaseUrl.replace(/^https?:\/\//, '')}
          spellCheck={false}
          readOnly={isSaving}
          onChange={event => type(event.currentTarget.value)}
        />
        <Button disabled={isSaving || isChecking || !address} onClick={() => void test()}>
          {t(isChecking ? 'ktServerChecking' : 'ktServerCheck')}
        </Button>
        <Button type="submit" disabled={isSaving || !isChanged}>
          {t('ktServerSave')}
        </Button>
      </div>
      <p role="status" className="settings-result" data-result={result}>
        {result && t(result === 'ok' ? 'ktServerOk' : 'ktServerBad')}
      </p>
    </form>
  )
}

/** Two addresses that read alike here lead to the same server. */
function comparable(address: string): string {
  const plain = address.trim().replace(/\/+$/, '').toLowerCase()
  return /^https?:\/\//.test(plain) ? plain : `https://${plain}`
}
