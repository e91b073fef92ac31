// The document around the pages of a window. It holds nothing but their frames, the menu bar and what the program draws over them.

import './frame.css'
import { watchKeys } from '../keys'
import { startClipboard } from './clipboard'
import { startDialogs } from './dialogs'
import { answer, ask } from './document'
import { element } from './elements'
import { startMenus } from './menus'
import { type FramedPage, startPages } from './pages'
import { watchWindow } from './window'

/** Comes with the document. */
export interface FrameStart {
  title: string
  /** The address of a picture. */
  icon?: string
  pages: readonly FramedPage[]
}

const { title, icon, pages } = JSON.parse(document.querySelector('#start')!.textContent) as FrameStart
const content = document.querySelector('main')!
document.title = title
document.head.append(element('link', { rel: 'icon', href: icon ?? 'data:,' }))
startPages(content, pages)
startMenus(document.querySelector('header')!)
startDialogs()
startClipboard()
answer(
  'setShortcuts',
  watchKeys(window, chord => void ask('key', chord)),
)
await greetMain()
watchWindow(content)

/** On a busy machine the browser begins to listen a moment too late, and what a new document says first is lost. */
function greetMain(): Promise<void> {
  return new Promise(resolve => {
    const greet = (): void => void ask('ready').then(() => resolve(clearInterval(greeting)))
    const greeting = setInterval(greet, 50)
    greet()
  })
}
