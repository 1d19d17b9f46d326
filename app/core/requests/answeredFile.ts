/** The name that the server gives a file: in plain letters, or for all others encoded. */
export function fileName(disposition: string): string {
  const [, encoded] = /filename\*=UTF-8''([^;]+)/i.exec(disposition) ?? []
  const [, quoted, bare] = /filename=(?:"([^"]*)"|([^;]+))/i.exec(disposition) ?? []
  return encoded ? decodeURIComponent(encoded) : (quoted ?? bare?.trim() ?? '')
}

/** The file that an answer consists of; most answers are none. */
export async function answeredFile(response: Response): Promise<File | undefined> {
  const disposition = response.headers.get('Content-Disposition')
  if (!response.ok || !disposition) return undefined
  const type = response.headers.get('Content-Type') ?? 'text/plain'
  return new File([await response.blob()], fileName(disposition) || `stavora_${Date.now()}.txt`, { type })
}
