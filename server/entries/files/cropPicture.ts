import type { AttachmentMeta, CropRequest } from '../../../api/entries/attachments.ts'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { processImage } from '../../core/pictures.ts'
import { HttpError } from '../../core/httpError.ts'
import type { AttachmentRow } from './attachments.ts'
import { filesDir, storeFile, type StoredFile } from './storedFile.ts'

/** Cropping 200 megapixels takes a gigabyte of memory, so larger pictures than this are scaled down first. */
const maxPixels = 50_000_000
const maxSide = 3000

type Part = CropRequest['newPicturePercentages']

/** Stores a section of a picture as a new file. */
export async function cropPicture(dataDir: string, file: AttachmentRow, part: Part): Promise<StoredFile> {
  if (file.role !== 'image' || !file.file) throw new HttpError(400, 'This file is not a picture')
  const { width, height } = workingSize(JSON.parse(file.meta))
  const piece = sectionOf(part, width, height)
  const cut = await processImage(join(filesDir(dataDir), file.file), picture =>
    picture.autoOrient().resize({ width, height, fit: 'fill' }).extract(piece).toBuffer(),
  )
  return storeFile(dataDir, Readable.from([cut]), file)
}

function workingSize({ width: fullWidth = 1, height: fullHeight = 1 }: AttachmentMeta) {
  const shrink = fullWidth * fullHeight > maxPixels ? maxSide / Math.max(fullWidth, fullHeight) : 1
  return { width: Math.ceil(fullWidth * shrink), height: Math.ceil(fullHeight * shrink) }
}

/** Returns the section to crop in whole pixels, within the picture and at least one pixel large. */
function sectionOf(part: Part, width: number, height: number) {
  const left = Math.min(Math.floor(part.left * width), width - 1)
  const top = Math.min(Math.floor(part.top * height), height - 1)
  return {
    left,
    top,
    width: Math.max(1, Math.min(Math.round(part.width * width), width - left)),
    height: Math.max(1, Math.min(Math.round(part.height * height), height - top)),
  }
}
