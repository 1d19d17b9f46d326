/** Returns the file name of a Content-Disposition header. Names with non-ASCII characters are encoded. */
export function fileName(disposition: string): string {
  const [, encoded] = /filename\*=UTF-8''([^;]+)/i.exec(disposition) ?? []
  const [, quoted, bare] = /filename=(?:"([^"]*)"|([^;]+))/i.exec(disposition) ?? []
  return encoded ? decodeURIComponent(encoded) : (quoted ?? bare?.trim() ?? '')
}

/** Returns the file if the response is a download, otherwise undefined. */
export async function responseFile(response: Response): Promise<File | undefined> {
  const disposition = response.headers.get('Content-Disposition')
  if (!response.ok || !disposition) return undefined
  const type = response.headers.get('Content-Type') ?? 'text/plain'
  return new File([await response.blob()], fileName(disposition) || `stavora_${Date.now()}.txt`, { type })
}
