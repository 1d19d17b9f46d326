import type { FastifyBaseLogger, FastifyInstance } from 'fastify'
import { HttpError } from '../../../core/httpError.ts'
import { fetchPublicUrl, UnexpectedStatus } from '../../../core/sending/outboundHttp.ts'

/** A page as the wiki returns it. */
export interface WikiPage {
  id: string
  title: string
  /** Content of the page. */
  html: string
  /** Address of the page. Relative links and pictures in it are resolved against this. */
  url: string
}

/** Which pages to import into a category. */
export interface PageFilter {
  tag: string
  /** Brand of the pages, for companies with several brands. Empty for all brands. */
  brand: string
}

/**
 * The response of a wiki to GET {WIKI_URL}?tag=…&brand=… with "Authorization: Bearer {WIKI_KEY}". If there are more
 * pages, the next request has the value of `next` as `first`.
 */
export interface WikiResponse {
  pages: WikiPage[]
  next?: string
}

export interface Wiki {
  url: string
  /** Downloads an address, up to this number of bytes. */
  read(address: string, limit: number): Promise<Buffer>
}

/** The simulated wiki of demo hotels, which works without internet. */
export const simulated: { wiki?: Wiki } = {}

/**
 * Downloads a picture that a wiki page contains. Only works for public pictures, since the key of the wiki isn't sent.
 */
export const readPicture: Wiki['read'] = (address, limit) =>
  simulated.wiki && new URL(address).origin === new URL(simulated.wiki.url).origin
    ? simulated.wiki.read(address, limit)
    : fetchPublicUrl(address, limit)

const timeoutMs = 20_000
const maxResponseBytes = 5_000_000
const maxPages = 200

/** Returns the wiki that this server is connected to, if any. */
export function findWiki({ wikiUrl, wikiKey }: FastifyInstance['settings']): Wiki | undefined {
  if (!wikiUrl) return simulated.wiki
  const { origin } = new URL(wikiUrl)
  const headers = wikiKey ? { authorization: `Bearer ${wikiKey}` } : undefined
  return {
    url: wikiUrl,
    // Pages may show pictures from other hosts, which must not get the key.
    read: (address, limit) =>
      fetchPublicUrl(address, limit, {
        timeoutMs,
        headers: new URL(address).origin === origin ? headers : undefined,
      }),
  }
}

const isText = (value: unknown, maxLength: number) => typeof value === 'string' && value.length <= maxLength

const isWikiPage = (page: Partial<WikiPage> | null) =>
  isText(page?.id, 200) && isText(page?.title, 10_000) && isText(page?.html, Infinity) && isText(page?.url, 2000)

function isWikiResponse(value: unknown): value is WikiResponse {
  const { pages, next = '' } = (value ?? {}) as Partial<WikiResponse>
  return Array.isArray(pages) && pages.every(isWikiPage) && isText(next, 2000)
}

async function requestPages(wiki: Wiki, address: string, log: FastifyBaseLogger): Promise<WikiResponse> {
  const content = await wiki.read(address, maxResponseBytes).catch((error: Error) => {
    log.warn({ err: error }, 'The wiki can’t be read')
    const isUnauthorized = error instanceof UnexpectedStatus && [401, 403].includes(error.status)
    throw isUnauthorized
      ? new HttpError(424, 'The wiki is blocking this server. Please tell the person who manages the server.')
      : new HttpError(424, 'The wiki can’t be reached at the moment. Please try again later.')
  })
  try {
    const response: unknown = JSON.parse(content.toString())
    if (isWikiResponse(response)) return response
  } catch {
    // The response has no valid JSON, for example because it was cut off.
  }
  log.warn(`The wiki returned ${content.length} bytes without valid pages`)
  throw new HttpError(424, 'The wiki’s answer can’t be read. Please tell the person who manages the wiki.')
}

/** Returns the wiki pages that match the filter, by their ID. */
export async function findPages(
  wiki: Wiki,
  filter: PageFilter,
  log: FastifyBaseLogger,
): Promise<Map<string, WikiPage>> {
  const foundPages = new Map<string, WikiPage>()
  const address = new URL(wiki.url)
  for (const [name, value] of Object.entries(filter)) {
    if (value) address.searchParams.set(name, value)
  }
  for (;;) {
    const { pages, next } = await requestPages(wiki, address.href, log)
    const previousCount = foundPages.size
    for (const page of pages) {
      const url = URL.canParse(page.url, wiki.url) ? new URL(page.url, wiki.url).href : wiki.url
      foundPages.set(page.id, { ...page, url })
    }
    if (foundPages.size > maxPages) {
      throw new HttpError(413, 'Too many pages have this tag. Please choose a more specific one.')
    }
    // Also stop if nothing new has come: a wiki that ignores `first` would return the same pages forever.
    const hasNewPages = foundPages.size > previousCount
    if (!next || !hasNewPages) return foundPages
    address.searchParams.set('first', next)
  }
}
