// The document around the pages of a window. It holds nothing but their frames, the menu bar and what the program draws over them.

import './frame.css'
import { watchKeys } from '../keys'
import { startClipboard } from './clipboard'
import { startDialogs } from './dialogs'
import { mainListens, startEarlyKeys } from './early-keys'
import { answer, ask } from './document'
import { element } from './elements'
import { startMenus } from './menus'
import { type FramedPage, startPages } from './pages'
import { watchWindow } from './window'

const GREET_EVERY_MS = 5

/** What a document needs to know of its window: all that was placed in it before it had loaded, or before it crashed. */
export interface FrameStart {
  title: string
  /** The address of a picture. */
  icon?: string
  pages: readonly FramedPage[]
}

declare global {
  /** The window's own page, which need not wait for the greeting. On a busy machine the main process may be too late with it. */
  var ownPage: FramedPage | undefined
}

const content = document.querySelector('main')!
startMenus(document.querySelector('header')!)
startDialogs()
startClipboard()
// Before any other hears a key.
startEarlyKeys()
answer(
  'setShortcuts',
  watchKeys(window, chord => void ask('key', chord)),
)

const setPage = startPages(content)
if (globalThis.ownPage) setPage(globalThis.ownPage)

const { title, icon, pages } = await greetMain()
mainListens()
document.title = title
document.head.append(element('link', { rel: 'icon', href: icon ?? 'data:,' }))
pages.forEach(setPage)
watchWindow(content)

/** The browser begins to listen a little later than this document speaks, so it speaks until it is answered. */
function greetMain(): Promise<FrameStart> {
  return new Promise(resolve => {
    const greet = (): void => {
      if (!('tellMain' in globalThis)) return
      void ask('start').then(start => {
        clearInterval(greeting)
        resolve(start as FrameStart)
      })
    }
    const greeting = setInterval(greet, GREET_EVERY_MS)
    greet()
  })
}
