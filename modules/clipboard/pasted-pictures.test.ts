// @vitest-environment happy-dom

import { expect, test } from 'vitest'
import { htmlWithPictures } from './pasted-pictures'

test('pictures that a word processor names by its own files come along', () => {
  // The line break among the digits has to be dropped: 89 50 4e 47 becomes "iVBORw==".
  const first = '{\\pict{\\*\\picprop{\\sp{\\sn wzName}{\\sv a}}}\\picw496\\pngblip\n89504e\n47}'
  // The metafile in the second group is the same picture again and must not count.
  const second = '{\\*\\shppict{\\pict\\jpegblip\\bliptag-12{\\*\\blipuid 9d0a}ffd8}}{\\nonshppict{\\pict\\wmetafile8 0100}}'
  const own = '<img src="data:image/gif;base64,AA==">'
  for (const [rtf, sources] of [
    [`{\\rtf1 ${first} words ${second}}`, ['data:image/png;base64,iVBORw==', 'data:image/gif;base64,AA==', 'data:image/jpeg;base64,/9g=']],
    // Which of the two it is nobody knows.
    [`{\\rtf1 ${first}}`, ['file:///tmp/a.png', 'data:image/gif;base64,AA==', 'C:\\b.jpg']],
  ] as const) {
    // Two of the three images name files. One picture for two files leaves the HTML as it was.
    const html = `<p><img src="file:///tmp/a.png">${own}</p><img src="C:\\b.jpg">`
    const whole = htmlWithPictures({ getData: type => (type === 'text/rtf' ? rtf : html) })
    expect(Array.from(whole.matchAll(/src="([^"]*)"/g), ([, source]) => source)).toEqual(sources)
  }
})
