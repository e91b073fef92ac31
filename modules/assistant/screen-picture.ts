// A picture of a screen or a window for the assistant. The browser shows what there is, and the user chooses: no page can take one
// without him.

/** What an attached picture may weigh. */
const MAX_BYTES = 5 * 1024 * 1024

/** Nothing when he cancels, or the system does not allow it. */
export async function takeScreenPicture(): Promise<File | undefined> {
  const stream = await askForScreen()
  if (!stream) return undefined
  try {
    const video = document.createElement('video')
    video.srcObject = stream
    await video.play()
    const { videoWidth, videoHeight } = video
    for (let scale = 1; ; scale /= 2) {
      const picture = await pngOf(video, Math.ceil(videoWidth * scale), Math.ceil(videoHeight * scale))
      if (picture.size <= MAX_BYTES) return new File([picture], 'screen.png', { type: 'image/png' })
    }
  } finally {
    for (const track of stream.getTracks()) track.stop()
  }
}

async function askForScreen(): Promise<MediaStream | undefined> {
  try {
    return await navigator.mediaDevices.getDisplayMedia({ video: { displaySurface: 'monitor' } })
  } catch (error) {
    if (error instanceof DOMException && error.name === 'NotAllowedError') return undefined
    throw error
  }
}

async function pngOf(video: HTMLVideoElement, width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height)
  canvas.getContext('2d')!.drawImage(video, 0, 0, width, height)
  return canvas.convertToBlob({ type: 'image/png' })
}
