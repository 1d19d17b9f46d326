/**
 * Number of elements that are rendered at once: more than fit on a phone's screen. A whole chapter would block it for
 * seconds.
 */
const chunkSize = 150

/** Splits a parsed text into chunks. */
export function* splitIntoChunks(body: HTMLElement): Generator<HTMLElement> {
  do {
    const chunk = body.ownerDocument.createElement('body')
    let size = 0
    while (size < chunkSize && body.firstChild) {
      const { firstChild, firstElementChild } = body
      const isText = firstChild !== firstElementChild
      size += isText ? 1 : 1 + firstElementChild!.getElementsByTagName('*').length
      chunk.append(firstChild)
    }
    yield chunk
  } while (body.firstChild)
}
