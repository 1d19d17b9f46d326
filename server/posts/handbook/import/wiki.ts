import type { FastifyBaseLogger, FastifyInstance } from 'fastify'
import { Refusal } from '../../../core/refusal.ts'
import { fetchOutside, NoPage } from '../../../core/sending/outside.ts'

/** A page as the wiki tells it. */
export interface WikiPage {
  id: string
  title: string
  /** Markup. */
  html: string
  /** Where people read it. Links and pictures in it may begin there. */
  url: string
}

/** Which pages a category of the handbook has. */
export interface Wanted {
  tag: string
  /** Of a company with several; all of them without one. */
  brand: string
}

/**
 * What a wiki answers to GET {WIKI_URL}?tag=…&brand=… with "Authorization: Bearer {WIKI_KEY}". Where there are more pages,
 * `next` stands for `first` in the next request.
 */
export interface WikiAnswer {
  pages: WikiPage[]
  next?: string
}

export interface Wiki {
  url: string
  /** What lies at an address, up to so many bytes. */
  read(address: string, limit: number): Promise<Buffer>
}

/** Hotels that only play have a wiki that plays along, also without internet. */
export const played: { wiki?: Wiki } = {}

/** A picture of a page that somebody has at hand: what anybody may read, without the key. */
export const readPicture: Wiki['read'] = (address, limit) =>
  played.wiki && new URL(address).origin === new URL(played.wiki.url).origin
    ? played.wiki.read(address, limit)
    : fetchOutside(address, limit)

const patience = 20_000
const largestAnswer = 5_000_000
const mostPages = 200

/** The wiki that this server is connected to. */
export function findWiki({ wikiUrl, wikiKey }: FastifyInstance['settings']): Wiki | undefined {
  if (!wikiUrl) return played.wiki
  const { origin } = new URL(wikiUrl)
  const headers = wikiKey ? { authorization: `Bearer ${wikiKey}` } : undefined
  return {
    url: wikiUrl,
    // Pages show pictures from elsewhere, too, where the key is nobody's business.
    read: (address, limit) =>
      fetchOutside(address, limit, { patience, headers: new URL(address).origin === origin ? headers : undefined }),
  }
}

const isText = (value: unknown, longest: number) => typeof value === 'string' && value.length <= longest
const isAnswer = (value: unknown): value is WikiAnswer => {
  const { pages, next = '' } = (value ?? {}) as Partial<WikiAnswer>
  const isPage = (page: Partial<WikiPage> | null) =>
    isText(page?.id, 200) && isText(page?.title, 10_000) && isText(page?.html, Infinity) && isText(page?.url, 2000)
  return Array.isArray(pages) && pages.every(isPage) && isText(next, 2000)
}

async function ask(wiki: Wiki, address: string, log: FastifyBaseLogger): Promise<WikiAnswer> {
  const content = await wiki.read(address, largestAnswer).catch((error: Error) => {
    log.warn({ err: error }, 'The wiki can’t be read')
    const isShut = error instanceof NoPage && [401, 403].includes(error.answered)
    throw isShut
      ? new Refusal(424, 'The wiki doesn’t let this server in. Please tell whoever looks after it.')
      : new Refusal(424, 'The wiki can’t be reached at the moment. Please try again later.')
  })
  try {
    const answer: unknown = JSON.parse(content.toString())
    if (isAnswer(answer)) return answer
  } catch {
    // An answer that is cut off is as good as none.
  }
  log.warn(`The wiki answered ${content.length} bytes that are no pages`)
  throw new Refusal(424, 'The wiki gave an answer that can’t be read. Please tell whoever looks after it.')
}

/** The pages with a tag, by their ids. */
export async function findPages(wiki: Wiki, wanted: Wanted, log: FastifyBaseLogger): Promise<Map<string, WikiPage>> {
  const found = new Map<string, WikiPage>()
  const address = new URL(wiki.url)
  for (const [name, value] of Object.entries(wanted)) if (value) address.searchParams.set(name, value)
  for (;;) {
    const { pages, next } = await ask(wiki, address.href, log)
    const known = found.size
    for (const page of pages) {
      const url = URL.canParse(page.url, wiki.url) ? new URL(page.url, wiki.url).href : wiki.url
      found.set(page.id, { ...page, url })
    }
    if (found.size > mostPages) throw new Refusal(413, 'Too many pages have this tag. Please choose a narrower one.')
    if (!next || found.size === known) return found
    address.searchParams.set('first', next)
  }
}
