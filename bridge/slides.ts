import { link, publish } from '../runtime/bridge'
import { openDroppedFiles, plainOperations } from './operations'

publish('slidesApi', plainOperations(link))
openDroppedFiles(window, link)
