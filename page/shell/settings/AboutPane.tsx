import { failureText } from '../../strings'
import { BUILD_BRAND } from '../../../common'
import { useI18n } from '../strings'
import { Dropdown, showMessage, useCopying } from '../../ui'
import { SettingsRow } from './SettingsRow'
import { useAnswer } from './use-answer'

export function AboutPane() {
  const { t } = useI18n()
  const [version] = useAnswer('', () => ruVadaze.getAppVersion())
  const [channel, setChannel] = useAnswer(BUILD_BRAND.defaultUpdateChannel, () => ruVadaze.getUpdateChannel())
  /** What cannot be stored does not change either, so it can be chosen again. */
  const pickChannel = async (picked: typeof channel): Promise<void> => {
    try {
      await ruVadaze.setUpdateChannel(picked)
      setChannel(picked)
    } catch (error) {
      showMessage(failureText(error))
    }
  }
  return (
    <>
      <SettingsRow label={t('versionLabel')}>{version || '—'}</SettingsRow>
      <SettingsRow label={t('updateChannel')}>
        <Dropdown
          value={channel}
          options={[
            { value: 'stable', label: t('channelStable') },
            { value: 'beta', label: t('channelBeta') },
          ]}
          ariaLabel={t('updateChannel')}
          onPick={picked => void pickChannel(picked === 'beta' ? picked : 'stable')}
        />
      </SettingsRow>
      <SettingsRow label={t('ktAboutWebApp')}>
        <button type="button" className="settings-link" onClick={() => void ruVadaze.openBrandSite()}>
          {BUILD_BRAND.webAppUrl.replace(/^\w+:\/\//, '')}
        </button>
      </SettingsRow>
      <SettingsRow label={t('ktAboutSupport')}>
        <button type="button" className="settings-link" onClick={() => void ruVadaze.openSupportMail()}>
          {BUILD_BRAND.supportEmail}
        </button>
      </SettingsRow>
      <SettingsRow label={t('ktAboutSupportPhone')}>
        <SupportPhone number={BUILD_BRAND.supportPhone} />
      </SettingsRow>
    </>
  )
}

function SupportPhone({ number }: { number: string }) {
  const { t } = useI18n()
  const [isCopied, copy] = useCopying(() => navigator.clipboard.writeText(number.replace(/[^\d+]/g, '')))
  return (
    <>
      <span role="status" className="settings-note">
        {isCopied && t('ktAboutCopied')}
      </span>
      <button
        type="button"
        className="settings-link"
        data-tip={t('ktAboutCopyPhone')}
        aria-label={`${t('ktAboutCopyPhone')}: ${number}`}
        onClick={copy}
      >
        {number}
      </button>
    </>
  )
}
