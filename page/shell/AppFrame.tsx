// The page's root: the tab bar on top, below it the home screen, over which the main process lays the view of an editor's tab.

import { useContext, useEffect, useState } from 'react'
import { BUILD_BRAND } from '../../common'
import type { TabInfo } from '../../main/shell/channels'
import { LocaleContext } from '../strings'
import { DialogsInFront, MessageBox, Opening, applyTheme } from '../ui'
import { AccountProvider } from './account/account'
import { SavePrompts } from './cloud'
import { DropOverlay } from './home/DropOverlay'
import { Home } from './home/Home'
import { NoticesDialog } from './notices/NoticesDialog'
import { Toasts } from './patterns'
import { TabBar } from './tabs/TabBar'
import { Onboarding } from './welcome/Onboarding'
import { StarPromptCard } from './welcome/StarPromptCard'
import './frame.css'

export function AppFrame({ isNewUser = false }: { isNewUser?: boolean }) {
  useCurrentSettings()
  const tabs = useTabs()
  const [isIntroducing, setIsIntroducing] = useState(isNewUser)
  const [starPrompt, endStarPrompt] = useStarPrompt()
  const finishOnboarding = (): void => {
    setIsIntroducing(false)
    // Where nothing can be stored it comes again with the next start, and can be left again.
    ruVadaze.setOnboardingSeen().catch(() => undefined)
  }
  const active = tabs.find(tab => tab.active)
  const isHomeActive = (active?.kind ?? 'home') === 'home'
  return (
    <DialogsInFront value={isHomeActive}>
      <AccountProvider>
        <TabBar tabs={tabs} />
        {/* It stays in place behind an editor, so that it is as the user left it. */}
        <main className="frame-page" data-hidden={isHomeActive ? undefined : ''} inert={!isHomeActive}>
          <Home />
        </main>
        {/* Seen until the editor's page has something to show; below that nobody should hear of it. */}
        {!isHomeActive && (
          <div className="frame-opening" key={active!.id} aria-hidden>
            <Opening />
          </div>
        )}
        {isHomeActive && <DropOverlay />}
        {/* Not before it is clear that the program has not been started with a document, whose user writes there. */}
        {active && isHomeActive && isIntroducing && <Onboarding onDone={finishOnboarding} />}
        {isHomeActive && !isIntroducing && starPrompt && <StarPromptCard docOpens={starPrompt.docOpens} onClose={endStarPrompt} />}
        <SavePrompts isVisible={isHomeActive && !isIntroducing} />
        <Toasts isVisible={isHomeActive} />
        <NoticesDialog isVisible={!isIntroducing} />
        <MessageBox />
      </AccountProvider>
    </DialogsInFront>
  )
}

/** Only a brand that shows the Ostrivan features asks for stars. */
function useStarPrompt(): [{ docOpens: number } | undefined, () => void] {
  const [prompt, setPrompt] = useState<{ docOpens: number }>()
  useEffect(() => {
    if (BUILD_BRAND.hideOstrivanFeatures) return
    ruVadaze.starPromptShouldShow().then(
      ({ show, docOpens }) => show && setPrompt({ docOpens }),
      (error: unknown) => console.warn('Nobody knows whether to ask for a star.', error),
    )
  }, [])
  return [prompt, () => setPrompt(undefined)]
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
