import { plainTable } from '../main/hosts/plain/channels'
import { link, publish } from '../runtime/bridge'
import { editorOperations, openDroppedFiles } from './operations'

publish('slidesApi', editorOperations(link, plainTable('slides')))
openDroppedFiles(window, link)
