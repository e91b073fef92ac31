// The page's root: the tab bar on top, below it the home screen, over which the main process lays the view of an editor's tab.

import { useEffect, useState } from 'react'
import type { EditorModule } from '../../common'
import type { TabInfo } from '../../main/shell/channels'
import { MessageBox } from '../ui'
import { AccountProvider } from './account/account'
import { Home } from './home/Home'
import { TabBar } from './tabs/TabBar'
import './frame.css'

export function AppFrame({ creates }: { creates: readonly EditorModule[] }) {
  const tabs = useTabs()
  const isHomeActive = (tabs.find(tab => tab.active)?.kind ?? 'home') === 'home'
  return (
    <AccountProvider>
      <TabBar tabs={tabs} />
      {/* It stays in place behind an editor, so that it is as the user left it. */}
      <main className="frame-page" data-hidden={isHomeActive ? undefined : ''} inert={!isHomeActive}>
        <Home creates={creates} />
      </main>
      <MessageBox />
    </AccountProvider>
  )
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
