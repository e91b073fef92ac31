import { useEffect, useEffectEvent, useState } from 'react'
import type { SlidesApi } from '../../../bridge'

/** What the host tells about fonts, asked again whenever some have come. */
export function useFonts<Answer>(api: SlidesApi, ask: (api: SlidesApi) => Promise<Answer>): Answer | undefined {
  const [answer, setAnswer] = useState<Answer>()
  const onAsk = useEffectEvent(() => void ask(api).then(setAnswer))
  useEffect(() => {
    onAsk()
    return api.onFontsChanged(() => onAsk())
  }, [api])
  return answer
}
