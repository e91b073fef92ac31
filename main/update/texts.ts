// The words of the update box.

import { createI18n, getUiLang } from '../../common'
import { wordsOf, type HostWords } from '../texts'
import type { UpdateStrings } from './channels'

const TEXTS = wordsOf('update')

const tUpd = createI18n(TEXTS)

export function updateStrings(): UpdateStrings {
  const t = (key: keyof HostWords['update']): string => tUpd(getUiLang(), key)
  return {
    title: t('updTitle'),
    headline: t('updHeadline'),
    desc: t('updDesc'),
    download: t('updDownload'),
    later: t('updLater'),
    install: t('updInstall'),
    downloading: t('updDownloading'),
    failed: t('updFailed'),
    retry: t('updRetry'),
    manualDesc: t('updManual'),
    openDownload: t('updOpenDownload'),
  }
}
