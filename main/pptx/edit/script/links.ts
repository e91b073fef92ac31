import type { Deck } from '../../model'
import type { LinkTarget } from '../../writer'
import { isFields, isText } from './fields'

/** Null takes a link away. Nothing for what is no link, and for one to a slide that is not there. */
export function readLink(link: unknown, { slides }: Deck): LinkTarget | null | undefined {
  if (link === null) return null
  const { kind, url, slideIndex } = isFields(link) ? link : {}
  if (kind === 'url' && isText(url)) return { kind, url }
  return kind === 'slide' && typeof slideIndex === 'number' && slides[slideIndex] ? { kind, slideIndex } : undefined
}
