// What can be done to the selected text or picture of a page: looks first, delete last.

import { Bold, ImageUp, Italic, Layers2, ListEnd, RotateCw, Trash2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, Dropdown, IconButton } from '../../../page/ui'
import { dataUrlOf, pictureFailureText } from '../../clipboard'
import type { Box } from '../engine/messages'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from '../desk/desk'
import { choosePicture, plainPicture } from '../drawings/insert-picture'
import { PenColors, TextSizes } from '../marks/looks'
import type { Editing, PictureChange, TextChange, TextLooks } from '../content/content-changes'
import { keepText, rewritten } from './edit-text'
import { changePicture } from './editing'
import { crowdsOthers, makeRoom, useShownTexts, type ShownTexts } from './shown-texts'

/**
 * Keyed by the names that listEditFonts gives; a font without an entry here is shown under its own
 * name.
 */
const FONT_NAMES: Readonly<Record<string, string>> = { arial: 'Arial', times: 'Times New Roman', courier: 'Courier New' }
/**
 * Stands in the list for "no new font". It is turned into undefined when picked, so it does not
 * get into the looks.
 */
const OWN_FONT = 'own'

export function EditingTools({ desk, editing }: { desk: PdfDesk; editing: Editing }) {
  // The field keeps the keyboard when one of these is pressed, so what was typed is not kept yet.
  return editing.kind === 'text' ? (
    <TextTools desk={desk} text={editing.written ?? editing.text} />
  ) : (
    <PictureTools desk={desk} picture={editing.picture} />
  )
}

/**
 * Holds no copy of the text: each tool builds a changed text and hands it to `change`, and the
 * next render shows what came of it.
 */
function TextTools({ desk, text }: { desk: PdfDesk; text: TextChange }) {
  const t = useStrings(PDF_STRINGS)
  const [fonts, setFonts] = useState<string[]>([])
  useEffect(() => {
    // On failure the list stays empty, and the page's own font is still offered.
    desk.api.listEditFonts().then(setFonts, error => console.error('The fonts for edits could not be listed.', error))
  }, [desk])
  const shown = useShownTexts(desk, text.page)
  const { newLooks } = text
  // For display only. `look` builds on `newLooks` alone, so that the document's looks are not
  // written down as changes.
  const looks = { ...text.looks, ...newLooks }
  const change = (changed: TextChange): void => {
    // Kept first, then made the selected text. The new `editing` has `isWriting` false, which
    // closes the field; what was typed is already in `changed`.
    keepText(desk, changed)
    desk.view.change({ editing: { kind: 'text', text: changed, isWriting: false } })
  }
  const moveOthers = async (texts: ShownTexts): Promise<void> => {
    // The text may hold words that are not kept yet, so it is kept before the others make way for
    // it. Success also clears an earlier failure message.
    change(text)
    const hasRoom = await makeRoom(desk, text, texts)
    desk.view.change({ failure: hasRoom ? undefined : { text: 'noRoomBelow', error: '' } })
  }
  /** Looks that are as in the document are no change. */
  const look = (wanted: Partial<TextLooks>): void => {
    // Undefined takes a look back: with { font: 'arial', bold: true }, picking the page's font
    // leaves { bold: true }. False is kept, since a text that is bold in the document needs {
    // bold: false } to lose it.
    const all = Object.entries({ ...newLooks, ...wanted }).filter(([, value]) => value !== undefined)
    change(rewritten(desk, text, text.newText, Object.fromEntries(all)))
  }
  return (
    <>
      {shown && crowdsOthers(text, shown) && (
        <Button look="quiet" size="small" onClick={() => void moveOthers(shown)}>
          <ListEnd />
          {t('moveBelow')}
        </Button>
      )}
      <Dropdown
        ariaLabel={t('font')}
        value={newLooks.font ?? OWN_FONT}
        options={[{ value: OWN_FONT, label: t('pageFont') }, ...fonts.map(font => ({ value: font, label: FONT_NAMES[font] ?? font }))]}
        onPick={font => look({ font: font === OWN_FONT ? undefined : font })}
      />
      <TextSizes sizePt={Math.round(looks.sizePt * 10) / 10} onPick={sizePt => look({ sizePt })} />
      <IconButton size="small" icon={<Bold />} label={t('bold')} aria-pressed={looks.bold} onClick={() => look({ bold: !looks.bold })} />
      <IconButton
        size="small"
        icon={<Italic />}
        label={t('italic')}
        aria-pressed={looks.italic}
        onClick={() => look({ italic: !looks.italic })}
      />
      <PenColors color={looks.color} onPick={color => look({ color })} />
      <IconButton
        size="small"
        icon={<Trash2 />}
        label={t('delete')}
        onClick={() => {
          // Deleting is a change to no words. `change` selects the text again, so the selection
          // has to be cleared after it and not before.
          change(rewritten(desk, text, ''))
          desk.view.change({ editing: undefined })
        }}
      />
    </>
  )
}

/**
 * Each tool passes on a whole new picture made from the present one, so whatever a tool does not
 * touch is carried along. Deleting only takes away the box; the entry itself stays as the record
 * of the deletion.
 */
function PictureTools({ desk, picture }: { desk: PdfDesk; picture: PictureChange }) {
  const t = useStrings(PDF_STRINGS)
  const replace = async (): Promise<void> => {
    try {
      const file = await choosePicture(desk)
      // No file was chosen, so the picture stays as it is.
      if (!file) return
      const plain = await plainPicture(file)
      const { width, height } = await createImageBitmap(plain)
      // The new picture keeps the old one's turns. After an odd number of them its sides are
      // swapped on the page: 400 by 200 pixels, turned once, is fitted with a ratio of 0.5 and not
      // 2.
      const box = fitted(picture.box!, picture.quarterTurns % 2 === 0 ? width / height : height / width)
      changePicture(desk, { ...picture, box, picture: await dataUrlOf(plain) })
    } catch (error) {
      // Catches a failure at any step above; the old picture then stays in place.
      desk.view.change({ failure: { text: 'pictureFailed', error: pictureFailureText(error) } })
    }
  }
  return (
    <>
      <IconButton size="small" icon={<ImageUp />} label={t('replacePicture')} onClick={() => void replace()} />
      <IconButton size="small" icon={<RotateCw />} label={t('turnRight')} onClick={() => changePicture(desk, turned(picture))} />
      <IconButton
        size="small"
        icon={<Layers2 />}
        label={t('belowText')}
        aria-pressed={picture.isBelowText === true}
        onClick={() => changePicture(desk, { ...picture, isBelowText: !picture.isBelowText })}
      />
      <IconButton
        size="small"
        icon={<Trash2 />}
        label={t('delete')}
        shortcut="Delete"
        onClick={() => changePicture(desk, { ...picture, box: undefined })}
      />
    </>
  )
}

/** In the middle of the old one's place, as large as it fits there. */
function fitted([left, top, right, bottom]: Box, ratio: number): Box {
  // `ratio` is width by height. The height is limited by the box itself and by what its width
  // allows: in a box of 100 by 100, a ratio of 2 gives a height of 50 and a width of 100, so [0,
  // 0, 100, 100] becomes [0, 25, 100, 75].
  const height = Math.min(bottom - top, (right - left) / ratio)
  const [x, y, across, down] = [(left + right) / 2, (top + bottom) / 2, (height * ratio) / 2, height / 2]
  return [x - across, y - down, x + across, y + down]
}

/** About its middle. */
function turned(picture: PictureChange): PictureChange {
  const [left, top, right, bottom] = picture.box!
  // Half the height becomes the reach across, and half the width the reach down. [100, 100, 200,
  // 140] has its middle at 150, 120 and becomes [130, 70, 170, 170]; a second turn brings the
  // first box back.
  const [x, y, across, down] = [(left + right) / 2, (top + bottom) / 2, (bottom - top) / 2, (right - left) / 2]
  // Counts 0 to 3 and starts again, so four turns leave the picture as it was.
  return { ...picture, quarterTurns: (picture.quarterTurns + 1) % 4, box: [x - across, y - down, x + across, y + down] }
}
