import { serverAddress } from '@/core/requests/ajax.ts'
import { removeBaseUrl } from '@/core/links/files.ts'

export interface SlidePicture {
  /** A path of the server, with what opens it, or a whole address. */
  fileName: string
  title?: string
  /** Of the stored picture. */
  meta?: { width?: number; height?: number }
}

/** Sharp on every screen, also zoomed in, and a tenth of what a phone's camera stores. */
const longestSide = 2000

/** The address of a picture for the full screen. */
export function slideAddress({ fileName }: SlidePicture): string {
  const path = removeBaseUrl(fileName)
  if (/^(\w+:|\/\/)/.test(path)) return path
  if (!/^\/?uploads\/[^?]+\.(jpe?g|png|webp)(\?|$)/i.test(path)) return serverAddress(path)
  const size = { width: longestSide, height: longestSide }
  const fit = serverAddress('components/default/ressourceServer/fitImage.php', size)
  return `${fit}&file=${path.replace('?', '&')}`
}
