import ipaddr from 'ipaddr.js'
import { promises as dns } from 'node:dns'
import { get as getPlain, type ClientRequest, type IncomingMessage } from 'node:http'
import { Agent, get as getSecure, request as requestSecure, type RequestOptions } from 'node:https'
import { isIP } from 'node:net'

const usualPatience = 5000
const mostRedirects = 3

/** Nobody reaches the hotel's own network by way of this server. */
const isOutside = (address: string) => ipaddr.process(address).range() === 'unicast'

/**
 * The system's own look-up has two places for the whole server. Names whose servers never answer would keep them, and
 * anybody can name one.
 */
const resolver = new dns.Resolver({ timeout: 2000, tries: 2 })

async function addressesOf(hostname: string) {
  const [four, six] = await Promise.allSettled([resolver.resolve4(hostname), resolver.resolve6(hostname)])
  const found = [
    ...(four.status === 'fulfilled' ? four.value.map(address => ({ address, family: 4 })) : []),
    ...(six.status === 'fulfilled' ? six.value.map(address => ({ address, family: 6 })) : []),
  ]
  if (!found.length) throw new Error(`Nobody knows where ${hostname} is`)
  if (!found.every(({ address }) => isOutside(address))) throw new Error('Not outside')
  return found
}

/** The address is checked where it is used, so that a second look-up can't give another one. */
const outsideOnly: NonNullable<RequestOptions['lookup']> = (hostname, { all }, done) =>
  void addressesOf(hostname).then(
    found => (all ? done(null, found) : done(null, found[0]!.address, found[0]!.family)),
    error => done(error, '', 0),
  )

/** An address in digits is never looked up. */
function isInDigitsInside({ hostname }: URL): boolean {
  const host = hostname.replace(/^\[|\]$/g, '')
  return Boolean(isIP(host)) && !isOutside(host)
}

/** Whether something may be posted there, with `outsideAgent`. */
export function isOutsideHttps(address: string): boolean {
  const url = URL.canParse(address) ? new URL(address) : undefined
  return url?.protocol === 'https:' && !isInDigitsInside(url)
}

const agent = new Agent({ lookup: outsideOnly, keepAlive: true })

/** The status of the answer. Nothing else of it is read: it may have no end. */
export const statusOf = (sent: ClientRequest): Promise<number> =>
  new Promise((resolve, reject) => {
    sent.on('response', response => {
      resolve(response.statusCode ?? 0)
      // Only a connection on which nothing more comes can be used again.
      if (response.headers['content-length'] === '0') response.resume()
      else response.destroy()
    })
    sent.on('error', reject)
    sent.on('close', () => reject(new Error('No answer')))
  })

/** Sends something to a server of the internet, and gives the status of its answer. */
export function postOutside(address: string, headers: Record<string, string>, body: Buffer, patience = usualPatience) {
  if (!isOutsideHttps(address)) return Promise.reject(new Error('Not outside'))
  const sent = requestSecure(address, { method: 'POST', agent, headers, signal: AbortSignal.timeout(patience) })
  sent.end(body)
  return statusOf(sent)
}

interface Wish {
  /** For this server alone: they don't go along to another one that it sends us to. */
  headers?: Record<string, string>
  /** In milliseconds, for all of the answer. */
  patience?: number
}

/** What a page answers in place of its content. */
export class NoPage extends Error {
  answered: number
  constructor(answered: number) {
    super(`Status ${answered}`)
    this.answered = answered
  }
}

function request(url: URL, { headers, patience = usualPatience }: Wish): Promise<IncomingMessage> {
  if (!['http:', 'https:'].includes(url.protocol) || isInDigitsInside(url)) {
    return Promise.reject(new Error('Not outside'))
  }
  const get = url.protocol === 'https:' ? getSecure : getPlain
  const options = { lookup: outsideOnly, signal: AbortSignal.timeout(patience), headers: { accept: '*/*', ...headers } }
  return new Promise((resolve, reject) => get(url, options, resolve).on('error', reject))
}

/** Reads a page or a picture of the internet, up to `limit` bytes. Fails for whatever is none. */
export async function fetchOutside(
  address: string,
  limit: number,
  wish: Wish = {},
  redirects = mostRedirects,
): Promise<Buffer> {
  const url = new URL(address)
  const response = await request(url, wish)
  const { statusCode = 0, headers } = response
  if (statusCode >= 300 && statusCode < 400 && headers.location && redirects) {
    response.destroy()
    const next = new URL(headers.location, url)
    const isSame = next.origin === url.origin
    return fetchOutside(next.href, limit, isSame ? wish : { ...wish, headers: undefined }, redirects - 1)
  }
  if (statusCode !== 200) throw (response.destroy(), new NoPage(statusCode))
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of response) {
    chunks.push(chunk)
    size += chunk.length
    if (size >= limit) break
  }
  return Buffer.concat(chunks).subarray(0, limit)
}
