import { serverAddress } from '@/core/requests/ajax.ts'
import { removeBaseUrl } from '@/core/links/files.ts'

export interface SlidePicture {
  /** The path of the file on the server, with its access parameters, or a complete URL. */
  fileName: string
  title?: string
  /** Width and height of the stored picture, in pixels. */
  meta?: { width?: number; height?: number }
}

/**
 * Maximum width and height of a picture in pixels. It is sharp on every screen, even when zoomed in, and the file is a
 * tenth of the size of a phone's photo.
 */
const longestSide = 2000

/** Returns the URL of a picture for the full screen. */
export function slideAddress({ fileName }: SlidePicture): string {
  const path = removeBaseUrl(fileName)
  const isOnOtherServer = /^(\w+:|\/\/)/.test(path)
  if (isOnOtherServer) return path
  const canBeResized = /^\/?uploads\/[^?]+\.(jpe?g|png|webp)(\?|$)/i.test(path)
  if (!canBeResized) return serverAddress(path)
  const size = { width: longestSide, height: longestSide }
  const fit = serverAddress('components/default/ressourceServer/fitImage.php', size)
  return `${fit}&file=${path.replace('?', '&')}`
}
