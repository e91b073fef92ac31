// Links in the preview lead to a heading, to another document or out of the program.

import type { MarkdownApi } from '../../../bridge'
import type { Texts } from '../../../page/strings'
import { openLink } from '../../editor'
import { decoded } from '../decoded'
import { headingNamer } from '../rendering/heading-names'
import type { MarkdownTextKey } from '../strings'
import { targetOf } from './clean-html'
import type { Preview } from './preview'

export interface LinksOptions {
  api: MarkdownApi
  preview: Preview
  texts: () => Texts<MarkdownTextKey>
  /** Until then the preview may lack a part of the text. */
  settled: () => Promise<void>
  failed: (error: unknown) => void
}

export class Links {
  readonly #options: LinksOptions

  constructor(options: LinksOptions) {
    this.#options = options
  }

  follow(event: MouseEvent): void {
    const texts = this.#options.texts()
    const link = (event.target as Element).closest('a')
    const href = link?.getAttribute('href')
    // Those that lead outside open a new window, which the program gives to the browser.
    if (!href || link!.target === '_blank') return
    event.preventDefault()
    if (/^[a-z][a-z\d+.-]*:/i.test(href)) return openLink(href, texts)
    // On another computer, from which the program opens nothing.
    if (/^[\\/]{2}/.test(decoded(href))) return openLink(decoded(href), texts)
    if (href.startsWith('#')) this.#goTo(decoded(href.slice(1)))
    else void this.#openFile(href)
  }

  #goTo(name: string): void {
    const { preview } = this.#options
    const nameOf = headingNamer()
    const isNamed = (heading: Element): boolean => nameOf(heading.textContent) === name
    const target =
      preview.find(
        html => html.includes(name),
        root => targetOf(name, root),
      ) ??
      preview.find(
        html => html.includes('<h'),
        root => [...root.querySelectorAll('h1, h2, h3, h4, h5, h6')].find(isNamed) ?? null,
      )
    if (target) bringIntoView(target)
  }

  /** The name of a file may hold the sign before the place too. */
  async #openFile(href: string): Promise<void> {
    const { api, failed } = this.#options
    const [place = ''] = /#[^.]*$/.exec(href) ?? []
    try {
      await api.openLinkedFile(decoded(href.slice(0, href.length - place.length)), decoded(place.slice(1)))
      // The link may lead to this very file.
      await this.goToWantedPlace()
    } catch (error) {
      failed(error)
    }
  }

  /** The document was opened by a link to a place in it. */
  async goToWantedPlace(): Promise<void> {
    const place = await this.#options.api.takeLinkedPlace()
    if (!place) return
    await this.#options.settled()
    this.#goTo(place)
  }
}

/** What lies above gets its true height only when it has been near the screen, so that the way is gone again. */
function bringIntoView(element: Element, more = 3): void {
  element.scrollIntoView({ block: 'center' })
  if (more > 0) requestAnimationFrame(() => bringIntoView(element, more - 1))
}
