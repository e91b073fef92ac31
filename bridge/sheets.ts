import { link, publish } from '../runtime/bridge'
import { openDroppedFiles, plainOperations } from './operations'

publish('desktop', plainOperations(link))
openDroppedFiles(window, link)
