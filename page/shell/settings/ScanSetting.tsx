// Whether scanned documents go to the service at once, or only after a question. What is shown is always what is stored.

import { useState } from 'react'
import type { ScanMode } from '../../../main/service/records/document-text'
import { useI18n } from '../strings'
import { Dropdown } from '../../ui'
import { SettingsRow } from './SettingsRow'
import { useAnswer } from './use-answer'

export function ScanSetting() {
  const { t } = useI18n()
  const [stored, setStored] = useAnswer<ScanMode>('auto', () => kestroScan.get())
  /** Picked, and on its way to the disk. */
  const [picked, setPicked] = useState<ScanMode>()
  const [isFailed, setFailed] = useState(false)
  const pick = async (mode: ScanMode): Promise<void> => {
    setPicked(mode)
    setFailed(false)
    try {
      setStored(await kestroScan.set(mode))
    } catch (error) {
      console.error('The choice about scanned documents could not be stored.', error)
      setFailed(true)
    }
    setPicked(undefined)
  }
  return (
    <SettingsRow label={t('ktScanLabel')} hint={t('ktScanHint')} error={isFailed ? t('ktDocSaveFailed') : undefined}>
      <Dropdown
        value={picked ?? stored}
        options={[
          { value: 'auto', label: t('ktScanAuto') },
          { value: 'ask', label: t('ktScanAsk') },
        ]}
        ariaLabel={t('ktScanLabel')}
        onPick={mode => void pick(mode === 'ask' ? mode : 'auto')}
      />
    </SettingsRow>
  )
}
