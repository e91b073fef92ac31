// Signatures that are kept, and a new one: drawn, typed or from a picture.

import { Trash2 } from 'lucide-react'
import { useEffect, useRef, useState, type PointerEvent } from 'react'
import { pictureFailureText } from '../../clipboard'
import type { SavedSignature, SignatureData } from '../../../main/hosts/pdf/channels'
import { useStrings, failureText } from '../../../page/strings'
import { Button, Checkbox, FormDialog, IconButton, Option, TabList, TextField } from '../../../page/ui'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from '../desk/desk'
import { choosePicture } from '../drawings/insert-picture'
import { takeSignature } from './sign'
import { SIGNATURE_FONT, drawnSignature, picturedSignature, typedSignature } from './signature-picture'

type Way = 'draw' | 'type' | 'picture'

export function SignDialog({ desk }: { desk: PdfDesk }) {
  const t = useStrings(PDF_STRINGS)
  const { api, author, view } = desk
  const [kept, setKept] = useState<readonly SavedSignature[]>([])
  const [way, setWay] = useState<Way>('draw')
  const [strokes, setStrokes] = useState<readonly (readonly number[])[]>([])
  const [name, setName] = useState(author)
  const [picture, setPicture] = useState<SignatureData>()
  const [isKept, setIsKept] = useState(true)
  const [failure, setFailure] = useState<string>()
  useEffect(() => {
    api.listSignatures().then(setKept, error => setFailure(failureText(error)))
  }, [api])
  const isIncomplete = { draw: strokes.length === 0, type: name.trim() === '', picture: !picture }[way]
  const close = (): void => view.change({ dialog: undefined, signatureField: undefined })
  const use = async (): Promise<void> => {
    const data = { draw: async () => drawnSignature(strokes), type: () => typedSignature(name), picture: async () => picture }[way]
    const signature = await data()
    if (!signature) return setFailure(t('noInk'))
    try {
      if (isKept) await api.addSignature(signature)
    } catch (error) {
      // The signature can be used all the same.
      view.change({ failure: { text: 'signatureNotKept', error: failureText(error) } })
    }
    takeSignature(desk, signature)
  }
  const readPicture = async (): Promise<void> => {
    setFailure(undefined)
    try {
      const file = await choosePicture(desk)
      if (!file) return
      const found = await picturedSignature(file)
      setPicture(found)
      if (!found) setFailure(t('noInk'))
    } catch (error) {
      setFailure(t('pictureFailed', { error: pictureFailureText(error) }))
    }
  }
  return (
    <FormDialog
      title={t('sign')}
      size="large"
      cancelLabel={t('cancel')}
      submitLabel={t('useSignature')}
      isIncomplete={isIncomplete}
      onCancel={close}
      onSubmit={() => void use()}
    >
      <div className="pdf-sign">
        {kept.length > 0 && (
          <ul className="pdf-signatures" aria-label={t('keptSignatures')}>
            {kept.map(({ id, data }, index) => (
              <li key={id}>
                <button type="button" aria-label={t('signatureNumber', { number: index + 1 })} onClick={() => takeSignature(desk, data)}>
                  <SignaturePicture data={data} />
                </button>
                <IconButton
                  size="small"
                  icon={<Trash2 />}
                  label={t('forgetSignature')}
                  onClick={() => void api.removeSignature(id).then(setKept, error => setFailure(failureText(error)))}
                />
              </li>
            ))}
          </ul>
        )}
        <TabList
          label={t('newSignature')}
          tabs={[
            { id: 'draw', label: t('drawSignature') },
            { id: 'type', label: t('typeSignature') },
            { id: 'picture', label: t('picture') },
          ]}
          selected={way}
          onSelect={setWay}
        />
        {way === 'draw' && <Pad strokes={strokes} onChange={setStrokes} />}
        {way === 'type' && (
          <>
            <TextField
              autoFocus
              aria-label={t('yourName')}
              placeholder={t('yourName')}
              value={name}
              onFocus={event => event.target.select()}
              onChange={event => setName(event.target.value)}
            />
            <p className="pdf-typed-signature" style={{ fontFamily: SIGNATURE_FONT }}>
              {name}
            </p>
          </>
        )}
        {way === 'picture' && (
          <>
            <Button onClick={() => void readPicture()}>{t('chooseFile')}</Button>
            <div className="pdf-pad">{picture && <SignaturePicture data={picture} />}</div>
          </>
        )}
        {failure && <p role="alert">{failure}</p>}
        <Option>
          <Checkbox checked={isKept} onChange={event => setIsKept(event.target.checked)} />
          {t('keepSignature')}
        </Option>
      </div>
    </FormDialog>
  )
}

interface PadProps {
  strokes: readonly (readonly number[])[]
  onChange: (strokes: readonly (readonly number[])[]) => void
}

function Pad({ strokes, onChange }: PadProps) {
  const t = useStrings(PDF_STRINGS)
  const isDrawing = useRef(false)
  const pointOf = ({ currentTarget, clientX, clientY }: PointerEvent<HTMLElement>): [number, number] => {
    const { left, top } = currentTarget.getBoundingClientRect()
    return [clientX - left, clientY - top]
  }
  return (
    <div
      className="pdf-pad"
      data-draws
      role="img"
      aria-label={t('drawHere')}
      onPointerDown={event => {
        if ((event.target as Element).closest('button')) return
        event.currentTarget.setPointerCapture(event.pointerId)
        isDrawing.current = true
        onChange([...strokes, pointOf(event)])
      }}
      onPointerMove={event => {
        if (isDrawing.current) onChange([...strokes.slice(0, -1), [...strokes.at(-1)!, ...pointOf(event)]])
      }}
      onPointerUp={() => void (isDrawing.current = false)}
    >
      <svg aria-hidden>
        {strokes.map((stroke, index) => (
          <polyline key={index} points={stroke.join(' ')} />
        ))}
      </svg>
      {strokes.length === 0 ? (
        <span>{t('drawHere')}</span>
      ) : (
        <Button look="quiet" size="small" onClick={() => onChange([])}>
          {t('clear')}
        </Button>
      )}
    </div>
  )
}

function SignaturePicture({ data }: { data: SignatureData }) {
  if (data.kind === 'image') return <img src={data.image} alt="" />
  return (
    <svg viewBox={`-2 -2 ${data.width + 4} ${data.height + 4}`} aria-hidden>
      {data.paths.map((path, index) => (
        <polyline key={index} points={path.join(' ')} />
      ))}
    </svg>
  )
}
