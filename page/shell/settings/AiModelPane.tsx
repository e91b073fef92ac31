// Who writes the assistant's answers. The legal service needs nothing but the sign-in; other providers want a key and a model.

import { useState } from 'react'
import { aiFailureDetail, aiFailureText, failureText, type AiFailure } from '../../strings'
import { BUILD_BRAND, brandLangOf } from '../../../common'
import { STORED_KEY, type AiSettings, type ProviderConfig } from '../../../main/ai/channels'
import { useI18n } from '../strings'
import { Button, Dropdown, TextField, showMessage } from '../../ui'
import { SettingsRow } from './SettingsRow'
import { useAnswer } from './use-answer'

type TestState = 'idle' | 'testing' | 'ok' | AiFailure

export function AiModelPane() {
  const { t } = useI18n()
  const [settings, setSettings] = useAnswer<AiSettings | undefined>(undefined, () => ruVadaze.getAiSettings())
  const [test, setTest] = useState<TestState>('idle')
  const providers = ruVadaze.getAiProviders()
  const provider = providers.find(({ id }) => id === settings?.provider) ?? providers[0]!
  if (!settings) return null

  const change = (next: AiSettings): void => {
    setTest('idle')
    setSettings(next)
    ruVadaze.setAiSettings(next).catch((error: unknown) => showMessage(failureText(error)))
  }
  const config = settings.providers[provider.id] ?? { apiKey: '', model: provider.defaultModel }
  const configure = (fields: Partial<ProviderConfig>): void =>
    change({ ...settings, providers: { ...settings.providers, [provider.id]: { ...config, ...fields } } })
  const runTest = async (): Promise<void> => {
    setTest('testing')
    try {
      const result = await ruVadaze.testAiSettings(settings)
      setTest(result.ok ? 'ok' : { code: result.errorCode, text: result.error })
    } catch (error) {
      setTest({ text: failureText(error) })
    }
  }

  const isService = provider.id === 'kestro'
  return (
    <>
      <SettingsRow label={t('setAiProvider')}>
        {providers.length === 1 ? (
          t('ktAiProviderName')
        ) : (
          <Dropdown
            value={provider.id}
            options={providers.map(({ id, label }) => ({ value: id, label: id === 'kestro' ? t('ktAiProviderName') : label }))}
            ariaLabel={t('setAiProvider')}
            onPick={id => change({ ...settings, provider: id })}
          />
        )}
      </SettingsRow>
      {isService && <p className="settings-hint">{t('ktAiProviderDesc')}</p>}
      {isService && BUILD_BRAND.aiModels.length > 0 && <ServiceModels />}
      {!isService && (
        <>
          <Field
            label={t('setAiKey')}
            type="password"
            value={config.apiKey}
            hint={provider.keyPlaceholder}
            onSet={apiKey => configure({ apiKey })}
          />
          <Field
            label={t('setAiModelName')}
            value={config.model}
            hint={provider.defaultModel}
            options={provider.models}
            onSet={model => configure({ model })}
          />
          <Field
            label={t('address')}
            value={config.baseUrl ?? ''}
            hint={provider.defaultBaseUrl}
            // A stored key is for the address that it was stored with: another one wants it typed again.
            onSet={baseUrl => configure({ baseUrl, ...(config.apiKey === STORED_KEY && { apiKey: '' }) })}
          />
        </>
      )}
      <SettingsRow label="">
        <span role="status" className={test === 'ok' ? 'settings-note' : undefined}>
          {test === 'ok' ? t('setAiTestOk') : typeof test === 'object' && aiFailureText(test)}
        </span>
        <Button disabled={test === 'testing'} onClick={() => void runTest()}>
          {t(test === 'testing' ? 'setAiTesting' : 'setAiTest')}
        </Button>
      </SettingsRow>
      {typeof test === 'object' && aiFailureDetail(test) !== undefined && (
        <details className="settings-hint">
          <summary>{t('details')}</summary>
          {aiFailureDetail(test)}
        </details>
      )}
    </>
  )
}

/** Which models the service asks, the first one first. */
function ServiceModels() {
  const { t, lang } = useI18n()
  const { aiModels, aiModelsNoteByLang } = BUILD_BRAND
  const note = aiModelsNoteByLang?.[brandLangOf(lang)]
  return (
    <section className="settings-models">
      <h4>{t('ktAiModelsTitle')}</h4>
      {note && <p className="settings-hint">{note}</p>}
      <ol>
        {aiModels.map(({ id, name, hostByLang }, index) => (
          <li key={id}>
            <span data-tip={t('ktAiModelRank', { n: index + 1 })} role="img" aria-label={t('ktAiModelRank', { n: index + 1 })}>
              {index + 1}
            </span>
            <div>
              {name}
              <p>{hostByLang[brandLangOf(lang)]}</p>
            </div>
            <code>{id}</code>
          </li>
        ))}
      </ol>
    </section>
  )
}

interface FieldProps {
  label: string
  type?: 'password'
  value: string
  hint: string
  /** Offered while the user types, who may write another. */
  options?: readonly string[]
  onSet: (value: string) => void
}

/** Holds when the user leaves it, not with every letter. */
function Field({ label, type, value, hint, options = [], onSet }: FieldProps) {
  const listId = `${label}-options`
  return (
    <SettingsRow label={label}>
      <TextField
        key={value}
        aria-label={label}
        type={type ?? 'text'}
        autoComplete="off"
        spellCheck={false}
        defaultValue={value}
        placeholder={hint}
        list={options.length > 0 ? listId : undefined}
        onBlur={event => event.target.value.trim() !== value && onSet(event.target.value.trim())}
      />
      {options.length > 0 && (
        <datalist id={listId}>
          {options.map(option => (
            <option key={option} value={option} />
          ))}
        </datalist>
      )}
    </SettingsRow>
  )
}
