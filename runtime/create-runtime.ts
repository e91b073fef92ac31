// Puts the parts of the runtime together.

import { totalmem } from 'node:os'
import { join } from 'node:path'
import type { Beginning } from './begin'
import { createClipboard } from './clipboard'
import { createDesktop } from './desktop'
import { createDialogs } from './dialogs'
import { FONTS_FOLDER } from './launch'
import { createMenus } from './menus'
import { createPrinting } from './printing'
import { createProgram } from './program'
import { LiveScreen } from './screen'
import { createSecrets, systemKeyring } from './secrets'
import type { Runtime } from './types'

/** A page of an editor takes some 20 MB before it has a document. Machines sold with less than 8 GB need them for other things. */
const AMPLE_MEMORY = 6 * 1024 ** 3
/**
 * Used where memory is ample: a machine with 16 GB gets 2 pages ahead, one with 4 GB gets 0.
 */
const MOST_PAGES_AHEAD = 2

/** `beginning` is what `begin` has answered. */
export function createRuntime(beginning: Beginning): Runtime {
  // The screen is made first because the other parts are built on it, and the dialogs and the
  // clipboard before the callbacks that use them.
  const { name, launch, browser, firstPageAfter } = beginning
  // The variable goes before the measure of memory, and "0" counts as set, since `??` passes over
  // only null and undefined.
  const pagesAhead = Number(process.env.DOVETRAIL_PAGES_AHEAD ?? (totalmem() < AMPLE_MEMORY ? 0 : MOST_PAGES_AHEAD))
  const screen = new LiveScreen({ ...launch, browser, firstPageAfter, pagesAhead })
  const program = createProgram(screen, beginning)
  // Read at each use instead of once here, so that a later change of `program.texts` is seen.
  const texts = () => program.texts
  const dialogs = createDialogs(screen, { texts, folders: program.folders })
  const clipboard = createClipboard(screen)
  // The answer is a position in `buttons`: 0 is `copy` and puts the place on the clipboard, and
  // any other leaves the clipboard as it is.
  const desktop = createDesktop(screen, async place => {
    const { notOpened, copy, cancel } = texts()
    const answer = await dialogs.message(undefined, { type: 'warning', message: notOpened, detail: place, buttons: [copy, cancel] })
    if (answer === 0) await clipboard.write({ text: place })
  })
  const fonts = join(launch.resources, FONTS_FOLDER)
  const printing = createPrinting({ name, fonts, dialogs, texts, openPath: path => desktop.openPath(path) })
  // The end of printing is started but not awaited: the listener returns nothing that could be
  // waited for.
  program.quitting.listen(() => void printing.end())
  // Set afterwards because the dialogs need the screen to exist first. `ok` stands first in both
  // lists of buttons, so 0 means consent whether or not the user may refuse.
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
      resources: () => launch.resources,
      // Dialogs are known in two places, the program's own and the screen's; one in either blocks
      // the window's menu.
      isBlocked: window => dialogs.isOpen(window) || screen.hasDialog(window),
      quit: () => program.quit(),
    }),
    clipboard,
    printing,
    secrets: createSecrets(systemKeyring(() => name)),
    desktop,
    schemes: screen.schemes,
    guards: screen.guards,
  }
}
