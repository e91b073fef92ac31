// Starts the shell's page. The address tells what the first paint depends on, so nothing is asked before it.

import { createRoot } from 'react-dom/client'
import { PLATFORM, isLang } from '../../common'
import type { ShellPageQuery, Theme } from '../../main/shell/channels'
import { LocaleProvider } from '../strings'
import { applyTheme, installScreenTips } from '../ui'
import { AppFrame } from './AppFrame'
import './bridge'

const query = Object.fromEntries(new URLSearchParams(location.search)) as Partial<Record<keyof ShellPageQuery, string>>

if (PLATFORM === 'mac') {
  document.documentElement.classList.add('mac')
  document.body.classList.add('vib')
}
applyTheme((query.theme ?? 'system') as Theme)
ruVadaze.onThemeChanged(applyTheme)
installScreenTips(document)

createRoot(document.getElementById('root')!).render(
  <LocaleProvider initial={isLang(query.lang) ? query.lang : 'zh'}>
    <AppFrame isNewUser={query.introduces === 'yes'} />
  </LocaleProvider>,
)
