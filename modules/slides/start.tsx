import type { SlidesApi } from '../../bridge'
import { startEditorPage } from '../shared'
import { SlidesPage } from './view/SlidesPage'

declare global {
  var slidesApi: SlidesApi
}

void startEditorPage(slidesApi, () => <SlidesPage api={slidesApi} />)
