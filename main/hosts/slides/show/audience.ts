// The audience's window of a slide show. It shows the presenter's deck, and what the presenter's page tells it.

import { activeBrand, getUiLang, moduleTitle } from '../../../../common'
import type { AppWindow, Page, Rectangle } from '../../../../runtime/types'
import { editorPage } from '../../shared'
import { SLIDES, type ShowMessage } from '../channels'
import { sessionOf, type SlidesContext, type SlidesView } from '../context'
import { leaveDeck } from '../sessions/open-deck'

const KIND = 'slides-audience'
const SIZE = { width: 1280, height: 720, minWidth: 320, minHeight: 180 }

/** On another screen than the presenter's. False where there is none. */
export async function openAudience(context: SlidesContext, presenter: SlidesView): Promise<boolean> {
  const { shell, views } = context
  if (presenter.audience) return true
  const [screen] = await presenter.page.window.otherScreens()
  if (!screen) return false
  const session = sessionOf(presenter)
  const { windows } = shell.runtime
  // The page may ask before its window is ready.
  const stopListening = windows.pageCreated.listen(page => {
    if (page.kind !== KIND || presenter.audience) return
    presenter.audience = { page }
    const view = { page, session, presenter }
    views.add(page, view)
    session.pages.add(page)
    page.destroyed.listen(() => {
      leaveDeck(context, view)
      presenter.audience = undefined
      if (!presenter.page.isDestroyed) presenter.page.push(SLIDES.events.audienceClosed)
    })
    presenter.page.destroyed.listen(() => page.window.destroy())
    page.crashed.listen(() => page.window.destroy())
  })
  try {
    const page = { ...editorPage('slides', SLIDES), kind: KIND, query: { mode: 'audience' } }
    const window = await windows.open({ title: moduleTitle(activeBrand(), 'slides', getUiLang()), ...SIZE, page, hasNoMenuBar: true })
    moveTo(window, screen, true)
    return true
  } finally {
    stopListening()
  }
}

export function closeAudience({ audience }: SlidesView): void {
  audience?.page.window.destroy()
}

export async function swapScreens({ page, audience }: SlidesView): Promise<boolean> {
  if (!audience) return false
  const windows = [page.window, audience.page.window] as const
  const [[theirs], [ours]] = await Promise.all([windows[0].otherScreens(), windows[1].otherScreens()])
  // Both windows stand on one screen, or there is only one.
  if (!ours || !theirs || (ours.x === theirs.x && ours.y === theirs.y)) return false
  moveTo(windows[0], theirs, windows[0].isFullScreen)
  moveTo(windows[1], ours, true)
  return true
}

/** A window that fills its screen cannot be moved. */
function moveTo(window: AppWindow, screen: Rectangle, isFullScreen: boolean): void {
  window.setFullScreen(false)
  window.setBounds(screen)
  window.setFullScreen(isFullScreen)
}

/** To the other side. What is kept is there for an audience's page that loads later. */
export function tellShow({ audience, presenter }: SlidesView, message: ShowMessage, isKept: boolean): void {
  if (audience && isKept) audience.last = message
  const other: Page | undefined = audience?.page ?? presenter?.page
  if (other && !other.isDestroyed) other.push(SLIDES.events.showTold, message)
}

export function readShow({ presenter }: SlidesView): ShowMessage {
  return presenter?.audience?.last ?? null
}
