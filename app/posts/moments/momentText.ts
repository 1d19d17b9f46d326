import { withoutEnd } from '@/entries/richText/linkAddresses.ts'

/**
 * "#" at the start of a line or after what is no letter, up to a blank or comma; punctuation at its end is not part of it.
 * After a slash it belongs to a web address.
 */
const hashtag = /(^|[^\p{L}\p{N}_/])(#[^\s<,]*[\p{L}\p{N}_])/gu

const youtube = /(?:youtu\.be\/|\/v\/|\/u\/\w\/|\/embed\/|watch\?v=|&v=)([\w-]{11})(?=$|[#&?<)])/

const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean)

/** Without markup, with a line for each paragraph. */
export function linesOf(markup: string): string {
  const { body } = new DOMParser().parseFromString(markup, 'text/html')
  for (const end of body.querySelectorAll('p, div, li')) end.append('\n')
  for (const end of body.querySelectorAll('br')) end.after('\n')
  return body.textContent
}

/** The videos that a text links to, in their order. */
export const youtubeIDs = (text: string): string[] =>
  wordsOf(text).flatMap(word => youtube.exec(withoutEnd(word))?.[1] ?? [])

/** The web addresses in a text without videos. While somebody types, the last one counts once she has ended it. */
export function linksIn(text: string, isTyping = false): string[] {
  if (youtubeIDs(text).length) return []
  // The end of the last paragraph isn't typed.
  const finished = isTyping ? text.replace(/\S+\n?$/, '') : text
  return wordsOf(finished)
    .flatMap(word => /https?:\/\/\S+/i.exec(word)?.[0] ?? [])
    .map(withoutEnd)
    .filter(link => !link.includes('youtube'))
}

function inBold(node: Text) {
  const parts = node.data.split(hashtag)
  if (parts.length === 1) return
  // Of each three parts the last is a hashtag.
  node.replaceWith(
    ...parts.map((part, at) => {
      if (at % 3 !== 2) return part
      const bold = node.ownerDocument.createElement('b')
      bold.textContent = part
      return bold
    }),
  )
}

/** A moment as it is read: hashtags in bold, and below it the last video that it links to. */
export function displayText(markup: string): string {
  const { body } = new DOMParser().parseFromString(markup, 'text/html')
  const walker = body.ownerDocument.createTreeWalker(body, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  texts.forEach(inBold)

  const video = youtubeIDs(linesOf(markup)).at(-1)
  if (video) {
    const picture = body.ownerDocument.createElement('img')
    picture.src = `https://img.youtube.com/vi/${video}/0.jpg`
    picture.alt = video
    const line = body.ownerDocument.createElement('p')
    line.append(picture)
    body.append(line)
  }
  return body.innerHTML
}
