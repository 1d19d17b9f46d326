import { native } from './native.ts'

function download(file: File) {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = file.name
  link.click()
  // The browser reads the file after the click, so revoke its URL later.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}

/** Downloads the file in a browser. Native builds save and open it. */
export async function saveFile(file: File): Promise<void> {
  if (native?.saveFile) await native.saveFile(file)
  else download(file)
}
