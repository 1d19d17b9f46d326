import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { drawPicture } from '../../core/pictures.ts'
import { filesDir, type StoredFile } from './storedFile.ts'

/** The app finds a video's preview, and a preview's video, by these endings. */
export const previewOf = (video: string) => video.replace(/\.mp4$/, '.jpg')

/** What browsers play as it is. There is no transcoder here: all else can only be downloaded. */
const played = ['video/mp4', 'video/webm', 'video/quicktime', 'video/x-m4v', 'video/3gpp', 'video/ogg']

export const isPlayed = (mimeType: string) => played.includes(mimeType)

const longestSide = 1280

/** Nor is there a decoder. The browser that uploads a video sends a frame of it, which takes the place of the plain tile. */
export async function keepFrame(dataDir: string, video: StoredFile, frame: string): Promise<StoredFile> {
  const [, data] = /^data:image\/jpeg;base64,(\/9j\/[\w+/=]+)$/.exec(frame) ?? []
  if (video.role !== 'video' || !data) return video
  try {
    const { data: drawn, info } = await drawPicture(Buffer.from(data, 'base64'), sent =>
      sent
        .resize({ width: longestSide, height: longestSide, fit: 'inside', withoutEnlargement: true })
        .jpeg()
        .toBuffer({ resolveWithObject: true }),
    )
    await writeFile(join(filesDir(dataDir), previewOf(video.file)), drawn, { flush: true })
    return { ...video, meta: { width: info.width, height: info.height } }
  } catch {
    return video
  }
}
