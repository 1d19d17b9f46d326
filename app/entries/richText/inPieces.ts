/** So many elements are laid out at once: more than a phone shows of a text. A whole chapter would take it seconds. */
const pieceSize = 150

/** Takes a parsed text apart, from its top. */
export function* inPieces(body: HTMLElement): Generator<HTMLElement> {
  do {
    const piece = body.ownerDocument.createElement('body')
    for (let size = 0; size < pieceSize && body.firstChild; size++) {
      size += body.firstElementChild === body.firstChild ? body.firstElementChild.getElementsByTagName('*').length : 0
      piece.append(body.firstChild)
    }
    yield piece
  } while (body.firstChild)
}
