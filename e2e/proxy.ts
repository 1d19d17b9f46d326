import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { createServer, request, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { pipeline } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'

const maxDelayMs = 300
/** Responses that take longer than this, in seconds, are reported if a test fails. */
const slowSeconds = 15
/** Whether this is a static file of the build. Those are never delayed. */
const isStaticFile = (path: string) => existsSync(fileURLToPath(new URL(`../dist${path}`, import.meta.url)))

/** Returns the delay of the n-th response to a request such as "GET /news.json", in milliseconds. */
function delayOf(requestName: string, count: number, seed: number, delaysAll: boolean): number {
  const hash = createHash('sha1').update(`${seed} ${requestName} ${count}`).digest().readUInt32BE()
  if (delaysAll) return hash % maxDelayMs
  // Half of these values are negative, so half of the responses have no delay.
  return Math.max(0, (hash % (2 * maxDelayMs)) - maxDelayMs)
}

/**
 * Starts a proxy that keeps its address while the server behind it restarts. It delays half of the responses, or all of
 * them, so that they arrive in a different order. The same seed gives the n-th response of a path the same delay.
 */
export async function startProxy(seed: number, delaysAll: boolean) {
  let serverAddress: string | undefined
  const requestCounts = new Map<string, number>()
  const slowRequests: string[] = []

  function nextDelay({ method, url }: IncomingMessage): number {
    const path = url!.split('?')[0]!
    if (isStaticFile(path)) return 0
    const requestName = `${method} ${path}`
    const count = (requestCounts.get(requestName) ?? 0) + 1
    requestCounts.set(requestName, count)
    return delayOf(requestName, count, seed, delaysAll)
  }

  // The same keep-alive timeout as the server's. If the proxy closed an idle connection just when the browser reuses
  // it, that request would fail.
  const proxy = createServer({ keepAliveTimeout: 72_000 }, (clientRequest, clientResponse) => {
    if (!serverAddress) {
      // Simulates a server that is down.
      clientRequest.destroy()
      return
    }
    const { method, headers, url } = clientRequest
    const startTime = performance.now()
    clientResponse.on('close', () => {
      const seconds = Math.round((performance.now() - startTime) / 1000)
      if (seconds > slowSeconds) slowRequests.push(`${seconds} s: ${method} ${url}`)
    })
    const delayMs = nextDelay(clientRequest)
    async function forwardResponse(serverResponse: IncomingMessage) {
      if (delayMs) await wait(delayMs)
      if (clientResponse.destroyed) {
        serverResponse.destroy()
        return
      }
      clientResponse.writeHead(serverResponse.statusCode!, serverResponse.statusMessage, serverResponse.rawHeaders)
      // Ignore errors: the client may leave at any time.
      pipeline(serverResponse, clientResponse, () => undefined)
    }
    const serverRequest = request(new URL(url!, serverAddress), { method, headers, agent: false }, forwardResponse)
    serverRequest.on('error', () => clientResponse.destroy())
    // If the client leaves, a complete request is still carried out. Only incomplete uploads are aborted.
    clientRequest.on('close', () => {
      if (!clientRequest.complete) serverRequest.destroy()
    })
    clientRequest.pipe(serverRequest)
  })
  await new Promise<void>(done => proxy.listen(0, '127.0.0.1', done))

  return {
    address: `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`,
    /** Requests that took long, or whose client left after a long time. */
    slowRequests,
    /** Forwards all further requests to this server. Without an address, requests fail as if the server were down. */
    forwardTo(address?: string) {
      serverAddress = address
    },
    stop() {
      proxy.close()
      proxy.closeAllConnections()
    },
  }
}
