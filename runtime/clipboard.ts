// Reads and writes the system's clipboard by way of a window's frame document.

import type { ClipboardContent } from './frame/clipboard'
import type { Screen } from './screen'
import type { Clipboard } from './types'

export function createClipboard(screen: Screen): Clipboard {
  /** The browser gives the clipboard only to a document that has the keyboard, or believes so. */
  const ask = async (name: string, content?: ClipboardContent): Promise<unknown> => {
    const frame = screen.frameOf(undefined)
    await frame.session.send('Emulation.setFocusEmulationEnabled', { enabled: true })
    try {
      return await frame.ask(name, content)
    } finally {
      await frame.session.send('Emulation.setFocusEmulationEnabled', { enabled: false })
    }
  }

  return {
    async write({ text, html, image }) {
      await ask('clipboard.write', { text, html, image: image && Buffer.from(image).toString('base64') })
    },
    readText: async () => (await ask('clipboard.readText')) as string,
  }
}
