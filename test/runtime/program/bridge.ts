import { link, publish } from '../../../runtime/bridge'

publish('bridge', { ...link })
