import { Agent, request } from 'node:http'
import { parentPort, workerData } from 'node:worker_threads'

// A worker thread that keeps sending small requests, and reports the longest response time.

const agent = new Agent({ keepAlive: true, maxSockets: 1 })
let slowestTime = 0

parentPort!.on('message', () => {
  parentPort!.postMessage(slowestTime)
  slowestTime = 0
})

const sendPing = () => {
  const startTime = performance.now()
  request(`${workerData as string}/gettext/getAvailableLanguages`, { agent }, response => {
    response.resume().once('end', () => {
      slowestTime = Math.max(slowestTime, performance.now() - startTime)
      setTimeout(sendPing, 1)
    })
  }).end()
}
sendPing()
