/** Returns the file name of a Content-Disposition header. Names with non-ASCII characters are encoded. */
export function fileName(disposition: string): string {
  // filename*=UTF-8''K%C3%BCche.pdf
  const [, encodedName] = /filename\*=UTF-8''([^;]+)/i.exec(disposition) ?? []
  if (encodedName) return decodeURIComponent(encodedName)
  // filename="kitchen 1.pdf" or filename=kitchen.pdf
  const [, quotedName, plainName] = /filename=(?:"([^"]*)"|([^;]+))/i.exec(disposition) ?? []
  return quotedName ?? plainName?.trim() ?? ''
}

/** Returns the file if the response is a download, otherwise undefined. */
export async function responseFile(response: Response): Promise<File | undefined> {
  const disposition = response.headers.get('Content-Disposition')
  if (!response.ok || !disposition) return undefined
  const type = response.headers.get('Content-Type') ?? 'text/plain'
  return new File([await response.blob()], fileName(disposition) || `stavora_${Date.now()}.txt`, { type })
}
