// The page's root: the tab bar on top, below it the home screen, over which the main process lays the view of an editor's tab.

import { useContext, useEffect, useState } from 'react'
import type { EditorModule } from '../../common'
import type { TabInfo } from '../../main/shell/channels'
import { LocaleContext } from '../strings'
import { MessageBox, applyTheme } from '../ui'
import { AccountProvider } from './account/account'
import { DropOverlay } from './home/DropOverlay'
import { Home } from './home/Home'
import { TabBar } from './tabs/TabBar'
import './frame.css'

export function AppFrame({ creates }: { creates: readonly EditorModule[] }) {
  useCurrentSettings()
  const tabs = useTabs()
  const isHomeActive = (tabs.find(tab => tab.active)?.kind ?? 'home') === 'home'
  return (
    <AccountProvider>
      <TabBar tabs={tabs} />
      {/* It stays in place behind an editor, so that it is as the user left it. */}
      <main className="frame-page" data-hidden={isHomeActive ? undefined : ''} inert={!isHomeActive}>
        <Home creates={creates} />
      </main>
      {isHomeActive && <DropOverlay />}
      <MessageBox />
    </AccountProvider>
  )
}

/** The page's address tells language and theme of the window's start; a page that was loaded again may find others. */
function useCurrentSettings(): void {
  const { setLang } = useContext(LocaleContext)
  useEffect(() => {
    void ruVadaze.getLanguage().then(setLang)
    void ruVadaze.getTheme().then(applyTheme)
  }, [setLang])
}

/** The main process owns the tabs and tells of every change. */
function useTabs(): readonly TabInfo[] {
  const [tabs, setTabs] = useState<readonly TabInfo[]>([])
  useEffect(() => {
    let isAnswerNews = true
    const end = ruVadazeTabs.onChanged(changed => {
      isAnswerNews = false
      setTabs(changed)
    })
    void ruVadazeTabs.list().then(listed => isAnswerNews && setTabs(listed))
    return () => {
      isAnswerNews = false
      end()
    }
  }, [])
  return tabs
}
