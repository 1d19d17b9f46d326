import { serverAddress } from '@/core/requests/ajax.ts'
import { removeBaseUrl } from '@/core/links/files.ts'

export interface SlidePicture {
  /** A path on the server with its access parameters, or a complete URL. */
  fileName: string
  title?: string
  /** Size of the stored picture. */
  meta?: { width?: number; height?: number }
}

/** In pixels. Sharp on every screen, also when zoomed in, and a tenth of what the camera of a phone stores. */
const longestSide = 2000

/** Returns the URL of a picture for the full screen. */
export function slideAddress({ fileName }: SlidePicture): string {
  const path = removeBaseUrl(fileName)
  if (/^(\w+:|\/\/)/.test(path)) return path
  if (!/^\/?uploads\/[^?]+\.(jpe?g|png|webp)(\?|$)/i.test(path)) return serverAddress(path)
  const size = { width: longestSide, height: longestSide }
  const fit = serverAddress('components/default/ressourceServer/fitImage.php', size)
  return `${fit}&file=${path.replace('?', '&')}`
}
