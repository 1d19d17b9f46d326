export interface FormTransfer {
  headers: Record<string, string>
  body: FormData
  signal: AbortSignal
  /** Called whenever data was transferred. `bufferedBytes` of it may still be in a buffer of the network. */
  moved: (bufferedBytes?: number) => void
  /** Called during the upload, with numbers of bytes. */
  progress?: (sent: number, total: number) => void
}

/** Sends a form with files. Uses XMLHttpRequest, since `fetch` doesn't report the upload progress. */
export function sendForm(address: string, { headers, body, signal, moved, progress }: FormTransfer): Promise<Response> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest()
    request.open('POST', address)
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)

    request.upload.onprogress = ({ loaded, total }) => {
      moved()
      progress?.(loaded, total)
    }
    // The browser has passed on everything, but the server may not have received it yet.
    request.upload.onload = ({ total }) => moved(total)
    request.onprogress = () => moved()
    request.onload = () => {
      const contentType = request.getResponseHeader('Content-Type') ?? ''
      const options = { status: request.status, headers: { 'Content-Type': contentType } }
      resolve(new Response(request.responseText || null, options))
    }
    const fail = () => reject(new TypeError('The transfer broke off'))
    request.onerror = fail
    request.onabort = fail
    signal.addEventListener('abort', () => request.abort())
    request.send(body)
  })
}
