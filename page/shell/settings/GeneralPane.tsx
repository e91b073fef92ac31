import { failureText } from '../../strings'
import { BUILD_BRAND, type Lang } from '../../../common'
import type { Theme } from '../../../main/shell/channels'
import { useI18n } from '../strings'
import { Button, Dropdown, applyTheme, showMessage } from '../../ui'
import { SettingsRow } from './SettingsRow'
import { useAnswer } from './use-answer'

/** Every language in its own words. The menu offers those of the brand, and the one that the program speaks. */
const LANGUAGE_NAMES: Record<Lang, string> = {
  ar: 'العربية',
  de: 'Deutsch',
  en: 'English',
  es: 'Español',
  fr: 'Français',
  he: 'עברית',
  hi: 'हिन्दी',
  id: 'Bahasa Indonesia',
  it: 'Italiano',
  ja: '日本語',
  ko: '한국어',
  ms: 'Bahasa Melayu',
  nl: 'Nederlands',
  pl: 'Polski',
  pt: 'Português',
  ru: 'Русский',
  th: 'ไทย',
  zh: '简体中文',
  'zh-TW': '繁體中文',
}

const LANGUAGES = (Object.keys(LANGUAGE_NAMES) as Lang[]).map(value => ({ value, label: LANGUAGE_NAMES[value] }))

const THEMES = { system: 'themeSystem', light: 'themeLight', dark: 'themeDark' } as const

export function GeneralPane() {
  const { t, lang, setLang } = useI18n()
  const [theme, setTheme] = useAnswer<Theme>('system', () => ruVadaze.getTheme())
  const [folder, setFolder] = useAnswer('', () => ruVadaze.getDefaultSaveDir())
  /** What cannot be stored does not change either, so it can be chosen again. */
  const change = (store: () => Promise<void>): void => {
    store().catch((error: unknown) => showMessage(failureText(error)))
  }
  const pickLanguage = async (picked: Lang): Promise<void> => {
    await ruVadaze.setLanguage(picked)
    await setLang(picked)
  }
  const pickTheme = async (picked: Theme): Promise<void> => {
    await ruVadaze.setTheme(picked)
    setTheme(picked)
    applyTheme(picked)
  }
  const pickFolder = async (): Promise<void> => {
    const picked = await ruVadaze.pickDefaultSaveDir()
    if (picked) setFolder(picked)
  }
  return (
    <>
      <SettingsRow label={t('language')}>
        <Dropdown
          value={lang}
          options={LANGUAGES.filter(({ value }) => value === lang || BUILD_BRAND.uiLanguages.includes(value))}
          ariaLabel={t('language')}
          onPick={picked => change(() => pickLanguage(picked as Lang))}
        />
      </SettingsRow>
      <SettingsRow label={t('theme')}>
        <Dropdown
          value={theme}
          options={Object.entries(THEMES).map(([value, label]) => ({ value, label: t(label) }))}
          ariaLabel={t('theme')}
          onPick={picked => change(() => pickTheme(picked as Theme))}
        />
      </SettingsRow>
      <SettingsRow label={t('saveLocation')}>
        <span className="settings-path" data-tip={folder || undefined}>
          {folder || '—'}
        </span>
        <Button onClick={() => change(pickFolder)}>{t('setChange')}</Button>
      </SettingsRow>
    </>
  )
}
