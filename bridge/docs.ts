import { link, publish } from '../runtime/bridge'
import { docsOperations, openDroppedFiles, plainOperations } from './operations'

publish('desktopApi', { ...plainOperations(link), ...docsOperations(link) })
openDroppedFiles(window, link)
