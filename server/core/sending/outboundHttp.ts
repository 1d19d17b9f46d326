import ipaddr from 'ipaddr.js'
import { promises as dns } from 'node:dns'
import { get as getPlain, type ClientRequest, type IncomingMessage } from 'node:http'
import { Agent, get as getSecure, request as requestSecure, type RequestOptions } from 'node:https'
import { isIP } from 'node:net'

const defaultTimeoutMs = 5000
const maxRedirects = 3

/** Only public addresses, so that nobody can reach the hotel's own network through this server. */
const isPublicAddress = (address: string) => ipaddr.process(address).range() === 'unicast'

/**
 * Resolves host names instead of the system's DNS lookup, which has only two slots for the whole server. Names whose
 * DNS servers never respond would block them, and any user can enter such a name.
 */
const resolver = new dns.Resolver({ timeout: 2000, tries: 2 })

/** Returns the IP addresses of a host. Throws if it has none, or if any of them is private. */
async function addressesOf(hostname: string) {
  // Most hosts have only addresses of one kind, and looking up the others fails.
  const [ipv4, ipv6] = await Promise.allSettled([resolver.resolve4(hostname), resolver.resolve6(hostname)])
  const addresses: { address: string; family: 4 | 6 }[] = []
  if (ipv4.status === 'fulfilled') for (const address of ipv4.value) addresses.push({ address, family: 4 })
  if (ipv6.status === 'fulfilled') for (const address of ipv6.value) addresses.push({ address, family: 6 })
  if (!addresses.length) throw new Error(`${hostname} can't be resolved`)
  if (!addresses.every(({ address }) => isPublicAddress(address))) throw new Error('Not outside')
  return addresses
}

/**
 * Checks that an address is public, in the DNS lookup of the connection itself. A separate lookup before could return
 * another address.
 */
const publicLookup: NonNullable<RequestOptions['lookup']> = (hostname, { all: needsAll }, done) => {
  addressesOf(hostname).then(
    addresses => {
      if (needsAll) return done(null, addresses)
      const { address, family } = addresses[0]!
      done(null, address, family)
    },
    error => done(error, '', 0),
  )
}

/** An IP address in the URL isn't looked up, so it has to be checked here. */
function isPrivateIp({ hostname }: URL): boolean {
  const host = hostname.replace(/^\[|\]$/g, '')
  return Boolean(isIP(host)) && !isPublicAddress(host)
}

/** Whether `postToPublicUrl()` may send to this URL. */
export function isPublicHttps(address: string): boolean {
  const url = URL.canParse(address) ? new URL(address) : undefined
  return url?.protocol === 'https:' && !isPrivateIp(url)
}

const agent = new Agent({ lookup: publicLookup, keepAlive: true })

/** Returns the status of the response to a request. The body isn't read, since it may be endless. */
export const statusOf = (sent: ClientRequest): Promise<number> =>
  new Promise((resolve, reject) => {
    sent.on('response', response => {
      resolve(response.statusCode ?? 0)
      // A connection can only be reused if no body follows.
      if (response.headers['content-length'] === '0') response.resume()
      else response.destroy()
    })
    sent.on('error', reject)
    sent.on('close', () => reject(new Error('No answer')))
  })

/** Posts to a server on the internet, and returns the status of its response. */
export function postToPublicUrl(
  address: string,
  headers: Record<string, string>,
  body: Buffer,
  timeoutMs = defaultTimeoutMs,
) {
  if (!isPublicHttps(address)) return Promise.reject(new Error('Not outside'))
  const sent = requestSecure(address, { method: 'POST', agent, headers, signal: AbortSignal.timeout(timeoutMs) })
  sent.end(body)
  return statusOf(sent)
}

interface FetchOptions {
  /** Headers for the server in the URL. They are dropped on a redirect to another server. */
  headers?: Record<string, string>
  /** Timeout for the whole response. */
  timeoutMs?: number
}

/** Thrown if the response has another status than 200. */
export class UnexpectedStatus extends Error {
  status: number
  constructor(status: number) {
    super(`Status ${status}`)
    this.status = status
  }
}

function request(url: URL, { headers, timeoutMs = defaultTimeoutMs }: FetchOptions): Promise<IncomingMessage> {
  if (!['http:', 'https:'].includes(url.protocol) || isPrivateIp(url)) {
    return Promise.reject(new Error('Not outside'))
  }
  const get = url.protocol === 'https:' ? getSecure : getPlain
  const options = {
    lookup: publicLookup,
    signal: AbortSignal.timeout(timeoutMs),
    headers: { accept: '*/*', ...headers },
  }
  return new Promise((resolve, reject) => get(url, options, resolve).on('error', reject))
}

/** Downloads a page or picture from the internet, up to `limit` bytes. Throws if the status isn't 200. */
export async function fetchPublicUrl(
  address: string,
  limit: number,
  options: FetchOptions = {},
  redirects = maxRedirects,
): Promise<Buffer> {
  const url = new URL(address)
  const response = await request(url, options)
  const { statusCode = 0, headers } = response
  const isRedirect = statusCode >= 300 && statusCode < 400
  if (isRedirect && headers.location && redirects) {
    response.destroy()
    const nextUrl = new URL(headers.location, url)
    const isSameOrigin = nextUrl.origin === url.origin
    const nextOptions = isSameOrigin ? options : { ...options, headers: undefined }
    return fetchPublicUrl(nextUrl.href, limit, nextOptions, redirects - 1)
  }
  if (statusCode !== 200) {
    response.destroy()
    throw new UnexpectedStatus(statusCode)
  }
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of response) {
    chunks.push(chunk)
    size += chunk.length
    if (size >= limit) break
  }
  return Buffer.concat(chunks).subarray(0, limit)
}
