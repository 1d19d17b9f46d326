const jpegStart = 0xffd8
const applicationData = 0xffe1
const exif = 0x45786966
const littleEndian = 0x4949
const orientation = 0x0112
const frames = [0xffc0, 0xffc1, 0xffc2]

/** The segments of a JPEG before its image data, with their type and position. */
function* partsOf(bytes: DataView) {
  if (bytes.getUint16(0) !== jpegStart) return
  for (let at = 2; bytes.getUint8(at) === 0xff; at += 2 + bytes.getUint16(at + 2)) {
    yield { kind: bytes.getUint16(at), at }
  }
}

/** The EXIF orientation of a JPEG. 1 means upright, and is the default. */
export function exifOrientation(bytes: DataView): number {
  try {
    for (const { kind, at } of partsOf(bytes)) {
      if (kind !== applicationData || bytes.getUint32(at + 4) !== exif) continue
      const head = at + 10
      const little = bytes.getUint16(head) === littleEndian
      const list = head + bytes.getUint32(head + 4, little)
      const count = bytes.getUint16(list, little)
      for (let field = list + 2; field < list + 2 + count * 12; field += 12) {
        if (bytes.getUint16(field, little) === orientation) return bytes.getUint16(field + 8, little)
      }
    }
  } catch {
    // The data ends before the EXIF orientation.
  }
  return 1
}

/** Number of pixels of a JPEG, or 0 if unknown. */
export function pixelsOf(bytes: DataView): number {
  try {
    for (const { kind, at } of partsOf(bytes)) {
      if (frames.includes(kind)) return bytes.getUint16(at + 5) * bytes.getUint16(at + 7)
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
  const isForAll = !heicPattern.test(file.name)
  if (isForAll && file.type !== 'image/jpeg') return file
  try {
    if (isForAll) {
      const start = new DataView(await file.slice(0, headerBytes).arrayBuffer())
      // Decoding a large photo takes more memory than an old phone has.
      if (exifOrientation(start) === 1 || pixelsOf(start) > maxPixels) return file
    }
    const picture = await createImageBitmap(file)
    const shrink = Math.min(1, Math.sqrt(maxPixels / (picture.width * picture.height)))
    if (isForAll && shrink < 1) {
      picture.close()
      return file
    }
    const [width, height] = [picture.width, picture.height].map(side => Math.floor(side * shrink)) as [number, number]
    const canvas = Object.assign(document.createElement('canvas'), { width, height })
    canvas.getContext('2d')!.drawImage(picture, 0, 0, width, height)
    picture.close()
    const jpeg = await new Promise<Blob | null>(done => canvas.toBlob(done, 'image/jpeg', 0.9))
    const name = file.name.replace(heicPattern, '.jpg')
    return jpeg ? new File([jpeg], name, { type: jpeg.type, lastModified: file.lastModified }) : file
  } catch {
    // The photo is too large for this device, or not an image. Leave that to the server.
    return file
  }
}
