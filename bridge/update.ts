import { link, publish } from '../runtime/bridge'
import { updateOperations } from './operations'

publish('ruVadazeUpdate', updateOperations(link))
