import { Agent, request } from 'node:http'
import { parentPort, workerData } from 'node:worker_threads'

// A worker thread that keeps sending small requests, and reports the longest response time.

const agent = new Agent({ keepAlive: true, maxSockets: 1 })
let slowest = 0

parentPort!.on('message', () => {
  parentPort!.postMessage(slowest)
  slowest = 0
})

const ask = () => {
  const started = performance.now()
  request(`${workerData as string}/gettext/getAvailableLanguages`, { agent }, answer => {
    answer.resume().once('end', () => {
      slowest = Math.max(slowest, performance.now() - started)
      setTimeout(ask, 1)
    })
  }).end()
}
ask()
