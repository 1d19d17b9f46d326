import { trimPunctuation } from '@/entries/richText/linkAddresses.ts'

/**
 * A hashtag: "#" at the start of a line or after a character that isn't a letter or digit, and the text up to a space
 * or comma, without punctuation at its end. After a slash, "#" is part of a URL.
 */
const hashtag = /(^|[^\p{L}\p{N}_/])(#[^\s<,]*[\p{L}\p{N}_])/gu

const youtube = /(?:youtu\.be\/|\/v\/|\/u\/\w\/|\/embed\/|watch\?v=|&v=)([\w-]{11})(?=$|[#&?<)])/

const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean)

/** Converts HTML to text, with a line for each paragraph. */
export function htmlToText(markup: string): string {
  const { body } = new DOMParser().parseFromString(markup, 'text/html')
  for (const end of body.querySelectorAll('p, div, li')) end.append('\n')
  for (const end of body.querySelectorAll('br')) end.after('\n')
  return body.textContent
}

/** IDs of the YouTube videos to which a text links, in their order. */
export const youtubeIDs = (text: string): string[] =>
  wordsOf(text)
    .map(word => youtube.exec(trimPunctuation(word))?.[1])
    .filter(ID => ID !== undefined)

/**
 * Returns the links in a text, or none if it contains videos. While the user is typing, the last link only counts when
 * something follows it.
 */
export function findLinks(text: string, isTyping = false): string[] {
  if (youtubeIDs(text).length) return []
  // Leave out the link that is still being typed. `htmlToText()` adds a line break at the very end.
  const finishedText = isTyping ? text.replace(/\S+\n?$/, '') : text
  const links = wordsOf(finishedText)
    .map(word => /https?:\/\/\S+/i.exec(word)?.[0])
    .filter(link => link !== undefined)
  return links.map(trimPunctuation).filter(link => !link.includes('youtube'))
}

/** Makes the hashtags in a text node bold. */
function makeHashtagsBold(node: Text) {
  const parts = node.data.split(hashtag)
  if (parts.length === 1) return
  const newNodes = parts.map((part, index) => {
    // The pattern has two groups, so every third part is a hashtag.
    const isHashtag = index % 3 === 2
    if (!isHashtag) return part
    const bold = node.ownerDocument.createElement('b')
    bold.textContent = part
    return bold
  })
  node.replaceWith(...newNodes)
}

/** Returns the HTML of a moment for display, with bold hashtags and a picture of the last video at the end. */
export function momentHtml(markup: string): string {
  const { body } = new DOMParser().parseFromString(markup, 'text/html')
  // Collect the text nodes first, since replacing them would disturb the walk.
  const walker = body.ownerDocument.createTreeWalker(body, NodeFilter.SHOW_TEXT)
  const textNodes: Text[] = []
  while (walker.nextNode()) textNodes.push(walker.currentNode as Text)
  textNodes.forEach(makeHashtagsBold)

  const videoID = youtubeIDs(htmlToText(markup)).at(-1)
  if (videoID) {
    const picture = body.ownerDocument.createElement('img')
    picture.src = `https://img.youtube.com/vi/${videoID}/0.jpg`
    picture.alt = videoID
    const paragraph = body.ownerDocument.createElement('p')
    paragraph.append(picture)
    body.append(paragraph)
  }
  return body.innerHTML
}
