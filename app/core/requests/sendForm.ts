export interface FormTransfer {
  headers: Record<string, string>
  body: FormData
  signal: AbortSignal
  moved: (held?: number) => void
  /** Called during the upload, with numbers of bytes. */
  progress?: (sent: number, total: number) => void
}

/** Sends a form with files. Uses XMLHttpRequest, since `fetch` doesn't report the upload progress. */
export function sendForm(address: string, { headers, body, signal, moved, progress }: FormTransfer): Promise<Response> {
  return new Promise((done, failed) => {
    const request = new XMLHttpRequest()
    request.open('POST', address)
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
    request.upload.onprogress = ({ loaded, total }) => {
      moved()
      progress?.(loaded, total)
    }
    request.upload.onload = ({ total }) => moved(total)
    request.onprogress = () => moved()
    request.onload = () => {
      const type = { 'Content-Type': request.getResponseHeader('Content-Type') ?? '' }
      done(new Response(request.responseText || null, { status: request.status, headers: type }))
    }
    request.onerror = request.onabort = () => failed(new TypeError('The transfer broke off'))
    signal.addEventListener('abort', () => request.abort())
    request.send(body)
  })
}
