// When the window closes, what the user has saved here and the service does not have yet goes there, if he wants it: until then his
// colleagues work with an older version.

import { basename } from 'node:path'
import { brandLangOf, brandParams, format, getUiLang, type BrandLang } from '../../../common'
import { SHARED_WORDS } from '../../../common/texts'
import type { AppWindow } from '../../../runtime/types'
import { KESTRO_DOCS } from '../channels'
import type { ServiceDesk } from './surroundings'

/**
 * `satisfies` demands every brand language for each text and still keeps the exact keys, so `text`
 * accepts no key that is not here.
 */
const TEXTS = {
  ask: {
    en: '{service} does not have your last changes yet. Upload them before closing?',
    pt: 'O {service} ainda não tem as suas últimas alterações. Enviá-las antes de fechar?',
    ru: 'В {service} ещё нет ваших последних изменений. Отправить их перед закрытием?',
  },
  yes: { en: 'Upload', pt: 'Enviar', ru: 'Отправить' },
  no: { en: 'Not now', pt: 'Agora não', ru: 'Не сейчас' },
  sending: { en: 'Uploading “{name}”…', pt: 'A enviar «{name}»…', ru: 'Отправка «{name}»…' },
  failed: {
    en: '“{name}” could not be uploaded to {service}',
    pt: 'Não foi possível enviar «{name}» para o {service}',
    ru: 'Не удалось отправить «{name}» в {service}',
  },
  failedDetail: {
    en: 'It is safe on this computer. The home screen asks about it again.',
    pt: 'Está guardado neste computador. O ecrã inicial volta a perguntar por ele.',
    ru: 'Файл сохранён на этом компьютере. На главном экране вопрос появится снова.',
  },
} satisfies Record<string, Record<BrandLang, string>>

/** False when the user keeps the window, or has to see why something was not sent. */
export async function askToSend(desk: ServiceDesk, window: AppWindow | undefined): Promise<boolean> {
  const { dialogs } = desk.runtime
  const paths = await desk.service.documents.unanswered()
  // With nothing left to send the window may close without a question.
  if (paths.length === 0) return true
  const { cancel } = SHARED_WORDS[getUiLang()]
  const answer = await dialogs.message(window, {
    type: 'question',
    message: text('ask'),
    detail: paths.map(path => basename(path)).join('\n'),
    buttons: [text('yes'), text('no'), cancel],
  })
  // The answer is the button's index: 0 uploads, 1 closes without sending, and anything else keeps
  // the window open.
  if (answer !== 0) return answer === 1
  // Files go one after another, and the first that is not sent ends the loop. If the second of
  // three fails, the first stays uploaded, the third is not tried, and the window stays.
  for (const path of paths) if (!(await send(desk, path, window))) return false
  return true
}

async function send(desk: ServiceDesk, path: string, window: AppWindow | undefined): Promise<boolean> {
  const { dialogs } = desk.runtime
  const { documents } = desk.service
  const name = basename(path)
  // A file that already belongs to a document becomes its next version; any other becomes a new
  // document in the file's project. The upload starts before the message is shown, because the
  // message takes its promise as `until`.
  const sending = documents.cloudMetaFor(path) ? documents.uploadVersion(path) : desk.uploadNew(path)
  const buttons = [SHARED_WORDS[getUiLang()].cancel]
  const stopped = dialogs.message(window, { type: 'information', message: text('sending', name), buttons, until: sending })
  // This runs whenever the message ends, not only after a press on Cancel, so `cancelTransfer` has
  // to bear a transfer that is already over. It is not awaited: the outcome is read from `sending`
  // alone.
  void stopped.then(() => documents.cancelTransfer(path))
  const { status } = await sending
  if (status === 'uploaded') desk.tellPages(KESTRO_DOCS.events.sent, { localPath: path })
  // A cancelled upload returns false without a warning, since the user stopped it himself; the
  // window stays open.
  if (status === 'uploaded' || status === 'canceled') return status === 'uploaded'
  // There he can also compare and decide when somebody else was faster.
  desk.tellPages(KESTRO_DOCS.events.saveDetected, { docId: documents.cloudMetaFor(path)?.docId ?? '', name, localPath: path })
  // Awaited, so that the closing is refused only after the user has dismissed the warning.
  await dialogs.message(window, { type: 'warning', message: text('failed', name), detail: text('failedDetail') })
  return false
}

function text(key: keyof typeof TEXTS, name = ''): string {
  const lang = getUiLang()
  // `name` comes after the spread and so wins over a brand parameter of the same name.
  return format(TEXTS[key][brandLangOf(lang)], { ...brandParams(lang), name })
}
