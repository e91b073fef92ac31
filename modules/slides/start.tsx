import type { SlidesApi } from '../../bridge'
import { fileNameOf } from '../../common'
import { PlainDocument, startEditorPage } from '../shared'

declare global {
  var slidesApi: SlidesApi
}

const documentName = async (): Promise<string> => fileNameOf((await slidesApi.openDeck())?.path ?? '')

void startEditorPage(slidesApi, () => <PlainDocument kind="slides" api={{ ...slidesApi, documentName }} />)
