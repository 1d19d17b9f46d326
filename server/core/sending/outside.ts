import ipaddr from 'ipaddr.js'
import { lookup, type LookupAddress } from 'node:dns'
import { get as getPlain, type IncomingMessage } from 'node:http'
import { Agent, get as getSecure, type RequestOptions } from 'node:https'
import { isIP } from 'node:net'

const usualPatience = 5000
const mostRedirects = 3

/** Nobody reaches the hotel's own network by way of this server. */
const isOutside = (address: string) => ipaddr.process(address).range() === 'unicast'

/** The address is checked where it is used, so that a second look-up can't give another one. */
const outsideOnly: NonNullable<RequestOptions['lookup']> = (hostname, options, done) =>
  lookup(hostname, { ...options, all: true }, (error, addresses: LookupAddress[]) => {
    const refusal = error ?? (addresses.every(({ address }) => isOutside(address)) ? null : new Error('Not outside'))
    const [first] = addresses ?? []
    if (refusal || !first) done(refusal ?? new Error('No address'), '', 0)
    else if (options.all) done(null, addresses)
    else done(null, first.address, first.family)
  })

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

/** For libraries that send requests by themselves. */
export const outsideAgent = new Agent({ lookup: outsideOnly, keepAlive: true })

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
