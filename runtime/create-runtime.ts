// Puts the parts of the runtime together.

import { createClipboard } from './clipboard'
import { createDesktop } from './desktop'
import { createDialogs } from './dialogs'
import { createMenus } from './menus'
import { createPrinting } from './printing'
import { createProgram } from './program'
import { LiveScreen } from './screen'
import { createSecrets, systemKeyring } from './secrets'
import type { Runtime, Size } from './types'

export interface RuntimeOptions {
  /** What is shipped beside the program. */
  resources: string
  /** As the user knows it: in the keyring, for one. */
  name: string
  /** Of the window that opens first, so that it does not change before the user's eyes. */
  windowSize: Size
}

/**
 * "1" runs the program without a display, "window" with one. Both open a port by which tests steer the pages; it gives full
 * control to every program of the machine.
 */
const TEST_MODE = process.env.DOVETRAIL_TEST

export function createRuntime({ resources, name, windowSize }: RuntimeOptions): Runtime {
  const screen = new LiveScreen({
    resources,
    isHeadless: TEST_MODE === '1',
    firstWindowSize: windowSize,
    flags: [
      // By this name the desktop knows whose windows they are.
      `--class=${name}`,
      ...(TEST_MODE ? ['--remote-debugging-port=0'] : []),
    ],
  })
  const program = createProgram(screen, resources)
  const texts = () => program.texts
  const dialogs = createDialogs(screen, { texts, folders: program.folders })
  const desktop = createDesktop(screen)
  const printing = createPrinting({ dialogs, texts, openPath: path => desktop.openPath(path) })
  program.quitting.listen(() => void printing.end())
  screen.askUser = async (page, message, mayRefuse) => {
    const { ok, cancel } = texts()
    const type = mayRefuse ? 'question' : 'information'
    return (await dialogs.message(page.window, { type, message, buttons: mayRefuse ? [ok, cancel] : [ok] })) === 0
  }
  return {
    program,
    dialogs,
    channels: screen.channels,
    windows: screen.windows,
    menus: createMenus(screen, {
      texts,
      resources: () => resources,
      isBlocked: window => dialogs.isOpen(window),
      quit: () => program.quit(),
    }),
    clipboard: createClipboard(screen),
    printing,
    secrets: createSecrets(systemKeyring(() => name)),
    desktop,
    schemes: screen.schemes,
    guards: screen.guards,
  }
}
