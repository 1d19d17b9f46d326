const jpegStart = 0xffd8
const applicationData = 0xffe1
/** "Exif" in ASCII. */
const exifMarker = 0x45786966
const littleEndianMarker = 0x4949
const orientationTag = 0x0112
/** Types of the segments that contain the size of the picture. */
const frameTypes = [0xffc0, 0xffc1, 0xffc2]

/** Returns the segments of a JPEG before its image data, with their type and position. */
function* segmentsOf(bytes: DataView) {
  if (bytes.getUint16(0) !== jpegStart) return
  for (let start = 2; bytes.getUint8(start) === 0xff; start += 2 + bytes.getUint16(start + 2)) {
    yield { type: bytes.getUint16(start), start }
  }
}

/** Returns the EXIF orientation of a JPEG. 1 means upright, and is the default. */
export function exifOrientation(bytes: DataView): number {
  try {
    for (const { type, start } of segmentsOf(bytes)) {
      const isExif = type === applicationData && bytes.getUint32(start + 4) === exifMarker
      const found = isExif ? findOrientation(bytes, start + 10) : undefined
      if (found !== undefined) return found
    }
  } catch {
    // The data ends before the EXIF orientation.
  }
  return 1
}

/** Searches the EXIF data that begins at `start`: a header of 8 bytes, then a list of fields of 12 bytes each. */
function findOrientation(bytes: DataView, start: number): number | undefined {
  const isLittleEndian = bytes.getUint16(start) === littleEndianMarker
  const listStart = start + bytes.getUint32(start + 4, isLittleEndian)
  const fieldCount = bytes.getUint16(listStart, isLittleEndian)
  for (let index = 0; index < fieldCount; index++) {
    const field = listStart + 2 + index * 12
    if (bytes.getUint16(field, isLittleEndian) === orientationTag) return bytes.getUint16(field + 8, isLittleEndian)
  }
  return undefined
}

/** Returns the number of pixels of a JPEG, or 0 if unknown. */
export function pixelsOf(bytes: DataView): number {
  try {
    for (const { type, start } of segmentsOf(bytes)) {
      if (frameTypes.includes(type)) return bytes.getUint16(start + 5) * bytes.getUint16(start + 7)
    }
  } catch {
    // The data ends before the size of the picture.
  }
  return 0
}

const headerBytes = 128 * 1024

/** Maximum size of a canvas. Some phones render nothing on larger ones, without an error. */
const maxPixels = 4096 * 4096

const heicPattern = /\.hei[cf]$/i

/**
 * Rotates a photo according to its EXIF orientation, which not every program respects. Also converts HEIC photos of
 * iPhones to JPEG.
 */
export async function normalizePhoto(file: File): Promise<File> {
  const isHeic = heicPattern.test(file.name)
  const isJpeg = file.type === 'image/jpeg'
  if (!isHeic && !isJpeg) return file
  try {
    if (!isHeic && !(await needsRotation(file))) return file
    const picture = await createImageBitmap(file)
    const scale = Math.min(1, Math.sqrt(maxPixels / (picture.width * picture.height)))
    // Don't shrink a JPEG only to rotate it.
    const keepsOriginal = !isHeic && scale < 1
    const canvas = keepsOriginal ? undefined : drawOnCanvas(picture, scale)
    // Free the memory before the canvas is converted, since old phones have little.
    picture.close()
    if (!canvas) return file
    const jpeg = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/jpeg', 0.9))
    if (!jpeg) return file
    const name = file.name.replace(heicPattern, '.jpg')
    return new File([jpeg], name, { type: jpeg.type, lastModified: file.lastModified })
  } catch {
    // The photo is too large for this device, or not an image. Leave that to the server.
    return file
  }
}

/** Whether a JPEG isn't stored upright, and is small enough to rotate it. */
async function needsRotation(file: File): Promise<boolean> {
  const header = new DataView(await file.slice(0, headerBytes).arrayBuffer())
  // Decoding a large photo takes more memory than an old phone has.
  return exifOrientation(header) !== 1 && pixelsOf(header) <= maxPixels
}

function drawOnCanvas(picture: ImageBitmap, scale: number): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  canvas.width = Math.floor(picture.width * scale)
  canvas.height = Math.floor(picture.height * scale)
  canvas.getContext('2d')!.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return canvas
}
