// A stand-in for the cloud's command-line tool: answers each command with JSON after a line of its log. FAKE_VRX_REPLIES replaces
// answers (a JSON record from command to text), FAKE_VRX_LOG names a file that gets the arguments of every call.

import { appendFileSync } from 'node:fs'

const [command, ...args] = process.argv.slice(2)

const REPLIES = {
  search: {
    status: 'ok',
    data: { organic_results: [{ title: 'Civil code', link: 'https://law.example/1', snippet: 'Article 1' }], answer: 'Yes' },
  },
  'img-search': {
    data: [
      { image_url: 'https://GettyImages.example/a.png' },
      { imageUrl: 'https://pics.example/b.png', link: 'https://pics.example/b', width: 20 },
    ],
  },
  img: { data: { generated_images: [{ image_urls: ['https://cloud.example/api/files/7'], task_id: 't1' }] } },
  download: { data: { download_url: 'https://cloud.example/direct/7.png' } },
  upload: { data: { file_wrapper_url: 'https://cloud.example/wrapped/9' } },
  convert: { data: { result: 'Done: [file](https://cloud.example/out.docx).' } },
  'media-analyze': { data: { analysis: ' ', result: 'A seal' } },
  projects: {
    data: { projects: [{ project_id: 'p1', title: 'Lease' }, { project_id: 'p2', type: 'doc' }, {}], has_more: true },
    session_state: { past_projects: { projects: [{ project_id: 'p1', project_url: 'https://cloud.example/p1' }] } },
  },
  'login-info': { data: { email: 'ana@example.com', personal_plan: 'plus', credit_balance: '12.5' } },
}

if (process.env.FAKE_VRX_LOG) {
  appendFileSync(
    process.env.FAKE_VRX_LOG,
    `${JSON.stringify({ command, args, key: process.env.VRX_API_KEY, proxy: process.env.HTTPS_PROXY })}\n`,
  )
}
const replaced = JSON.parse(process.env.FAKE_VRX_REPLIES ?? '{}')[command]
if (replaced === 'crash') {
  console.error('the tool broke')
  process.exit(3)
}
console.log('[info] connected {1}')
console.log(replaced ?? JSON.stringify(REPLIES[command], null, 2))
