// `alert` and `confirm` as the program draws them: the browser's own boxes name an address that says nothing to the user.

import { QUESTION_PATH } from '../wire'

export function askInOwnBoxes(page: Window): void {
  // The page stands still until the main process has answered the request.
  const ask = (kind: 'alert' | 'confirm', message: string): boolean => {
    const request = new XMLHttpRequest()
    request.open('GET', `${QUESTION_PATH}?${new URLSearchParams({ kind, message }).toString()}`, false)
    request.send()
    return request.responseText === 'true'
  }
  page.alert = (message = '') => void ask('alert', String(message))
  page.confirm = (message = '') => ask('confirm', message)
}
