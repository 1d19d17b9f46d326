/**
 * Number of elements that are rendered at once: more than fit on a phone's screen. A whole chapter would block it for
 * seconds.
 */
const chunkSize = 150

/** Splits a parsed text into chunks. */
export function* splitIntoChunks(body: HTMLElement): Generator<HTMLElement> {
  do {
    const piece = body.ownerDocument.createElement('body')
    for (let size = 0; size < chunkSize && body.firstChild; size++) {
      size += body.firstElementChild === body.firstChild ? body.firstElementChild.getElementsByTagName('*').length : 0
      piece.append(body.firstChild)
    }
    yield piece
  } while (body.firstChild)
}
