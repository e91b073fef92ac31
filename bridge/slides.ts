import { SLIDES } from '../main/hosts/slides/channels'
import { link, publish } from '../runtime/bridge'
import { editorOperations, openDroppedFiles } from './operations'

publish('slidesApi', editorOperations(link, SLIDES))
openDroppedFiles(window, link)
