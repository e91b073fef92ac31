// The shell with the real host of the presentation editor. Tests speak for the pages.

import { join } from 'node:path'
import { FontStore, SlideFonts } from '../../main/fonts'
import { SystemFonts } from '../../main/fonts/system'
import { DOCUMENT } from '../../main/hosts/shared/channels'
import type { EditorHost, EditorShell } from '../../main/shell'
import { createSlidesHost } from '../../main/hosts/slides'
import { SLIDES, shownSlide, type DeckState, type EditOp } from '../../main/hosts/slides/channels'
import type { RenderSlide } from '../../main/slides/render/channels'
import type { OperationsOf } from '../../runtime/channel-table'
import { ROOT } from '../../tools/prepare.mjs'
import { openDesk, type Desk } from './desk'
import type { FakePage } from './runtime'

type Operations = OperationsOf<typeof SLIDES>

const REQUESTS = { ...SLIDES.requests, ...SLIDES.asking }

export interface SlidesTab {
  readonly id: string
  readonly page: FakePage
  ask<Name extends keyof typeof REQUESTS>(name: Name, ...args: Parameters<Operations[Name]>): ReturnType<Operations[Name]>
  /** Fails unless all operations were carried out. */
  edit(...ops: EditOp[]): Promise<void>
  draw(slide: string): Promise<RenderSlide>
  /** As the page was told last. */
  deck(): DeckState | undefined
}

export type SlidesDesk = Desk<SlidesTab>

export function openSlidesDesk(): Promise<SlidesDesk> {
  return openDesk({
    kind: 'slides',
    createHost: slidesHostWithoutFonts,
    createTab(page, runtime, shell) {
      const ask: SlidesTab['ask'] = (name, ...args) => runtime.ask(page, REQUESTS[name], ...args) as never
      page.answers.set(DOCUMENT.questions.saveToClose, async () => (await ask('save')).ok)
      return {
        id: shell.tabOfView(page)!.id,
        page,
        ask,
        async edit(...ops) {
          const { failures } = await ask('edit', { ops })
          if (failures) throw new Error(failures[0]!.error)
        },
        draw: async slide => shownSlide((await ask('readSlides', [slide], 1280))[0]!).slide,
        deck: () => page.pushed.findLast(({ channel }) => channel === SLIDES.events.deckChanged)?.payload as DeckState | undefined,
      }
    },
  })
}

/** It measures with the fonts that are shipped, so that every machine finds the same. */
export function slidesHostWithoutFonts(shell: EditorShell): EditorHost {
  const { temporary, userData } = shell.runtime.program.folders
  const places = { folders: { hidden: [], cloudCaches: [] }, temporary, resources: join(ROOT, 'resources'), userData }
  const fonts = new SlideFonts({ ...places, installed: new SystemFonts({ folders: [] }) })
  const fontStore = new FontStore(fonts, { baseUrl: () => undefined })
  return createSlidesHost(shell, { fonts: { ...places, installed: { folders: [] } }, fontStore })
}
