// Tells the main process what happens to the window.

import { answer, ask } from './document'

export interface WindowState {
  /** The size of the area for pages. */
  content: { width: number; height: number }
  outer: { width: number; height: number }
}

/** Browsers have no event for a window that is being moved. */
const MOVE_CHECK_MS = 200

/** When no further size has come for this long, the user has let go of the window's edge. */
const REST_MS = 200

export function watchWindow(content: HTMLElement): void {
  let resting: ReturnType<typeof setTimeout> | undefined
  const tellSize = (): void => {
    void ask('resized', stateOf(content))
    clearTimeout(resting)
    resting = setTimeout(() => void ask('rested', stateOf(content)), REST_MS)
  }
  answer('setTitle', (title: string) => void (document.title = title))
  answer('otherScreens', otherScreens)
  new ResizeObserver(tellSize).observe(content)
  document.addEventListener('visibilitychange', tellSize)

  if (document.hasFocus()) void ask('focus', true)
  window.addEventListener('focus', () => void ask('focus', true))
  window.addEventListener('blur', () => void ask('focus', false))
  // A click on the close button asks first; the main process answers at once and asks the pages at leisure.
  window.addEventListener('beforeunload', event => event.preventDefault())
  // A file that falls beside its target must not replace this document.
  for (const name of ['dragenter', 'dragover', 'drop'] as const) window.addEventListener(name, event => event.preventDefault())

  let place = placeOnScreen()
  let isMoving = false
  setInterval(() => {
    const now = placeOnScreen()
    if (now !== place && !isMoving) void ask('moving')
    isMoving = now !== place
    place = now
  }, MOVE_CHECK_MS)
}

function stateOf(content: HTMLElement): WindowState {
  return {
    content: { width: content.clientWidth, height: content.clientHeight },
    outer: { width: outerWidth, height: outerHeight },
  }
}

interface Screens {
  currentScreen: object
  screens: readonly { left: number; top: number; width: number; height: number }[]
}

async function otherScreens(): Promise<{ x: number; y: number; width: number; height: number }[]> {
  // The language's own types do not know of it yet.
  const { screens, currentScreen } = await (window as unknown as { getScreenDetails(): Promise<Screens> }).getScreenDetails()
  const others = screens.filter(screen => screen !== currentScreen)
  return others.map(({ left, top, width, height }) => ({ x: left, y: top, width, height }))
}

function placeOnScreen(): string {
  return `${screenX} ${screenY}`
}
