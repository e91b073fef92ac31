// What else belongs to an element: its picture, and where it leads.

import { Crop, Plus } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { AppliedText, Button, Field, IconButton, NumberField, PanelGroup, PanelRow } from '../../../page/ui'
import { useStore } from '../../editor'
import { canCrop, startCrop } from '../canvas/cropping'
import { pickPicture, replaceSelectedPicture } from '../editing/media'
import { nameOf, type FoundNode } from '../deck/nodes'
import { editSelected } from '../deck/selected'
import { useAnswer } from '../deck/use-answer'
import { SLIDES_STRINGS } from '../strings'
import { runAt, type LinkTarget } from '../text/edited-text'
import type { OpenText } from '../text/text-editing'
import { linking } from '../text/text-keys'
import type { SlidesDesk } from '../desk/desk'
import type { PictureNode } from '../../../main/slides/render/channels'

export function PictureGroup({ desk, node, isOnLayouts }: { desk: SlidesDesk; node: PictureNode; isOnLayouts: boolean }) {
  const t = useStrings(SLIDES_STRINGS)
  const { editor } = desk
  // Made once, since it appears both in the short form for layouts and beside the opacity.
  const replaceButton = <Button onClick={() => void replaceSelectedPicture(desk, pickPicture(desk))}>{t('replace')}…</Button>
  if (isOnLayouts) return <PanelGroup title={t('picture')}>{replaceButton}</PanelGroup>
  // The node has the opacity as a fraction and the field in percent. A missing one counts as 1 and
  // shows as 100; an entered 40 is sent as 0.4.
  return (
    <PanelGroup title={t('picture')}>
      <PanelRow>
        <Field label={t('opacity')}>
          <NumberField
            value={Math.round((node.opacity ?? 1) * 100)}
            unit="%"
            least={0}
            most={100}
            step={10}
            onApply={percent => void editSelected(editor, { op: 'setPictureOpacity', opacity: percent / 100 })}
          />
        </Field>
        {replaceButton}
      </PanelRow>
      {canCrop(node) && (
        <Button onClick={() => startCrop(desk, node)}>
          <Crop aria-hidden />
          {t('crop')}
        </Button>
      )}
    </PanelGroup>
  )
}

/** The link of the words that are selected in an open text, else of the element. */
export function LinkGroup({ desk: { editor, text, view }, found }: { desk: SlidesDesk; found: FoundNode }) {
  const t = useStrings(SLIDES_STRINGS)
  const { node, group } = found
  const name = nameOf(node)
  // The link is not part of the drawn node, so it is asked for through the editor's api. The
  // element's index comes back with it, to tell later whether the answer still fits. For an
  // element in a group the name is left out.
  const answer = useAnswer(editor, group ? undefined : name, async (slide, el) => ({ el, link: await editor.api.readLink(slide, el) }))
  const isAsked = useStore(view, snapshot => snapshot.askedField === 'link')
  const field = useRef<HTMLInputElement>(null)
  /** Also while it is empty. */
  const [isWrittenIn, setWrittenIn] = useState(false)
  // The field is rendered because isAsked opens it, so it is there to be focused by now. Its focus
  // sets isWrittenIn, which keeps it open once the panel has cleared askedField.
  useLayoutEffect(() => {
    if (isAsked) field.current?.focus()
  }, [isAsked])
  // Undefined without an open text, but an empty string at a cursor without a link. The next line
  // must therefore compare with undefined instead of testing for truth.
  const written = useStore(text.store, ({ text: open }) => open && linkAt(open))
  const isWriting = written !== undefined
  // An answer counts only while its index still belongs to the element with this name. After a
  // reordering or another selection, it could otherwise show the link of a different element.
  const target = isWriting ? linkOf(written) : answer && editor.slides.nameNow(answer.el) === name ? answer.link : undefined
  // Words in an open text can lead somewhere even within a group; the element itself only outside
  // of one.
  const canLead = isWriting || (!group && ['shape', 'text', 'picture', 'group'].includes(node.type))
  // This has to stay below the hooks, because React needs the same ones on each render.
  if (!canLead) return null
  // Slides are counted from 0 in the target and from 1 for people: a slideIndex of 2 is shown with
  // the number 3.
  const shown = target?.kind === 'url' ? target.url : target?.kind === 'slide' ? t('slideNumber', { number: target.slideIndex + 1 }) : ''
  const set = (typed: string): void => {
    const link = readLink(typed)
    // Whether a text is open is looked up when the link is applied. Then the words get the link,
    // else the selected elements do.
    if (text.text) text.edit(linking(link, target !== undefined))
    else void editSelected(editor, { op: 'setLink', link })
  }
  const isOpen = isAsked || isWrittenIn || shown !== ''
  return (
    <PanelGroup
      title={isWriting ? t('linkOfWords') : t('link')}
      aside={
        !isOpen && <IconButton size="small" icon={<Plus />} label={t('addLink')} onClick={() => view.change({ askedField: 'link' })} />
      }
    >
      {isOpen && (
        <div onFocus={() => setWrittenIn(true)} onBlur={() => setWrittenIn(false)}>
          <AppliedText ref={field} aria-label={t('address')} value={shown} placeholder={t('linkPlaceholder')} onApply={set} />
        </div>
      )}
    </PanelGroup>
  )
}

/** At the cursor; empty without a link. */
function linkAt({ paragraphs, range: { head } }: OpenText): string {
  const paragraph = paragraphs[head.para]
  return paragraph?.runs[runAt(paragraph, head.offset)]?.hyperlink ?? ''
}

/** As the deck has it. */
function linkOf(written: string): LinkTarget | undefined {
  // The number in the deck counts from 0 already, so 'slide:4' gives a slideIndex of 4, whereas a
  // typed 5 leads to the same slide.
  const index = /^slide:(\d+)$/.exec(written)?.[1]
  if (index !== undefined) return { kind: 'slide', slideIndex: Number(index) }
  return written === '' ? undefined : { kind: 'url', url: written }
}

/** A number stands for a slide. */
function readLink(typed: string): LinkTarget | null {
  const words = typed.trim()
  // Takes a bare number, or one after words without digits and a space, so that '3' and 'Slide 3'
  // both give a slideIndex of 2. With other digits in front, the input is treated as an address.
  const number = /^(?:\D+ )?(\d+)$/.exec(words)?.[1]
  if (words === '') return null
  if (number) return { kind: 'slide', slideIndex: Number(number) - 1 }
  // What begins with a scheme stays as typed. Of the rest, anything with an @ is taken for mail
  // and everything else for a web address.
  const scheme = /^[a-z][a-z\d+.-]*:/i.test(words) ? '' : words.includes('@') ? 'mailto:' : 'https://'
  return { kind: 'url', url: scheme + words }
}
