import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { processImage } from '../../core/pictures.ts'
import { filesDir, type StoredFile } from './storedFile.ts'

/**
 * Returns the file name of a video's preview. The app relies on these endings to find the preview of a video, and the
 * video of a preview.
 */
export const previewName = (video: string) => video.replace(/\.mp4$/, '.jpg')

/** Types that browsers can play. There is no transcoder on the server: other videos can only be downloaded. */
const playableTypes = ['video/mp4', 'video/webm', 'video/quicktime', 'video/x-m4v', 'video/3gpp', 'video/ogg']

export const isPlayable = (mimeType: string) => playableTypes.includes(mimeType)

const maxSide = 1280

/**
 * Replaces the plain preview of a video by a frame that the uploading browser has sent, since there is no video decoder
 * on the server.
 */
export async function replacePreview(dataDir: string, video: StoredFile, frame: string): Promise<StoredFile> {
  const [, data] = /^data:image\/jpeg;base64,(\/9j\/[\w+/=]+)$/.exec(frame) ?? []
  if (video.role !== 'video' || !data) return video
  try {
    const { data: drawn, info } = await processImage(Buffer.from(data, 'base64'), sent =>
      sent
        .resize({ width: maxSide, height: maxSide, fit: 'inside', withoutEnlargement: true })
        .jpeg()
        .toBuffer({ resolveWithObject: true }),
    )
    await writeFile(join(filesDir(dataDir), previewName(video.file)), drawn, { flush: true })
    return { ...video, meta: { width: info.width, height: info.height } }
  } catch {
    return video
  }
}
