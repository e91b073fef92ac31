// HTML from a text of any origin becomes page elements that run nothing and load nothing but the document's own pictures.

import DOMPurify, { type Config } from 'dompurify'
import { linkTip } from '../../../common'
import { decoded } from '../decoded'

export interface CleanOptions {
  /** The address at which a picture can be shown; nothing for those from outside. */
  addressOf: (source: string) => string | undefined
}

const OUTSIDE = /^(?:https?|mailto):/i

const CONFIG = {
  RETURN_DOM_FRAGMENT: true,
  USE_PROFILES: { html: true, mathMl: true, svg: true },
  // Names in the text must not stand for things of the page; links to them are followed by `targetOf`.
  SANITIZE_NAMED_PROPS: true,
  ALLOW_DATA_ATTR: false,
  FORBID_TAGS: ['style', 'form', 'button', 'select', 'textarea', 'dialog', 'audio', 'video', 'source', 'track'],
  FORBID_ATTR: ['srcset', 'autofocus', 'contenteditable', 'popover', 'tabindex', 'accesskey', 'background'],
} satisfies Config

export type CleanHtml = (html: string) => DocumentFragment

export function createCleaner({ addressOf }: CleanOptions): CleanHtml {
  const purifier = DOMPurify(window)
  purifier.addHook('afterSanitizeAttributes', element => {
    if (element instanceof HTMLImageElement) showOwnPicture(element, addressOf)
    else if (element instanceof HTMLInputElement) takeBox(element)
    else if (element instanceof HTMLAnchorElement && OUTSIDE.test(element.getAttribute('href') ?? '')) {
      element.target = '_blank'
      // Neither the words of a link nor its title need tell where it leads.
      element.title = linkTip(element.href, element.title)
    } else if (element.closest('a')) element.removeAttribute('title')
  })
  return html => purifier.sanitize(html, CONFIG)!
}

/** The element that has the name in the text. */
export function targetOf(name: string, root: ParentNode): Element | null {
  return root.querySelector(`[id="${CSS.escape(`user-content-${name}`)}"]`)
}

function showOwnPicture(image: HTMLImageElement, addressOf: CleanOptions['addressOf']): void {
  const source = image.getAttribute('src') ?? ''
  const address = addressOf(source)
  image.removeAttribute('src')
  if (address === undefined) showFrame(image, source)
  else {
    image.src = address
    // For whoever copies it.
    if (address !== source) image.dataset.source = source
    // There is no such file, or none that can be shown.
    image.addEventListener('error', () => showFrame(image, source))
    image.addEventListener('load', () => image.classList.remove('missing'))
  }
}

/** An address that no page may have, such as one on drive C, is gone by now; its text is not. */
function showFrame(image: HTMLImageElement, source: string): void {
  if (!source && !image.alt) return
  image.classList.add('missing')
  if (!image.closest('a')) image.title ||= source
  image.alt ||= decoded(source)
}

/** The box of a task can be pressed, which changes the text. Other fields have no meaning here. */
function takeBox(input: HTMLInputElement): void {
  if (input.type !== 'checkbox') return input.remove()
  input.disabled = !input.closest('li.task')
  input.className = 'ui-checkbox'
}
