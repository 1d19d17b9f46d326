const jpegStart = 0xffd8
const applicationData = 0xffe1
const exif = 0x45786966
const littleEndian = 0x4949
const orientation = 0x0112
const frames = [0xffc0, 0xffc1, 0xffc2]

/** The parts of a JPEG before its picture: what each is, and where it begins. */
function* partsOf(bytes: DataView) {
  if (bytes.getUint16(0) !== jpegStart) return
  for (let at = 2; bytes.getUint8(at) === 0xff; at += 2 + bytes.getUint16(at + 2)) {
    yield { kind: bytes.getUint16(at), at }
  }
}

/** How a camera was held while it took a JPEG: 1 is upright, and so is a picture that doesn't say. */
export function cameraTurn(bytes: DataView): number {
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
    // The data ended early.
  }
  return 1
}

/** How many pixels a JPEG has; 0 where its beginning doesn't say. */
export function pixelsOf(bytes: DataView): number {
  try {
    for (const { kind, at } of partsOf(bytes)) {
      if (frames.includes(kind)) return bytes.getUint16(at + 5) * bytes.getUint16(at + 7)
    }
  } catch {
    // The data ended early.
  }
  return 0
}

const readAhead = 128 * 1024

/** Some phones leave a larger canvas blank, without a word. */
const mostPixels = 4096 * 4096

const ofIphones = /\.hei[cf]$/i

/**
 * A photo that was taken with the phone held sideways, drawn as one sees it: not everything that shows or crops a
 * picture knows of the camera's note. One in the form that only iPhones read becomes one that everybody sees.
 */
export async function upright(file: File): Promise<File> {
  const isForAll = !ofIphones.test(file.name)
  if (isForAll && file.type !== 'image/jpeg') return file
  try {
    if (isForAll) {
      const start = new DataView(await file.slice(0, readAhead).arrayBuffer())
      // To open a large one takes more memory than an old phone has.
      if (cameraTurn(start) === 1 || pixelsOf(start) > mostPixels) return file
    }
    const picture = await createImageBitmap(file)
    const shrink = Math.min(1, Math.sqrt(mostPixels / (picture.width * picture.height)))
    if (isForAll && shrink < 1) {
      picture.close()
      return file
    }
    const [width, height] = [picture.width, picture.height].map(side => Math.floor(side * shrink)) as [number, number]
    const canvas = Object.assign(document.createElement('canvas'), { width, height })
    canvas.getContext('2d')!.drawImage(picture, 0, 0, width, height)
    picture.close()
    const drawn = await new Promise<Blob | null>(done => canvas.toBlob(done, 'image/jpeg', 0.9))
    const name = file.name.replace(ofIphones, '.jpg')
    return drawn ? new File([drawn], name, { type: drawn.type, lastModified: file.lastModified }) : file
  } catch {
    // Too large for this device, or no picture after all: the server will see.
    return file
  }
}
