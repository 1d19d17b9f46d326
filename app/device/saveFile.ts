import { native } from './native.ts'

function download(file: File) {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = file.name
  link.click()
  // The browser reads it a little later.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}

/** Puts a file where the person finds it; a phone also opens it. */
export async function saveFile(file: File): Promise<void> {
  if (native?.saveFile) await native.saveFile(file)
  else download(file)
}
