import { decodeUrlText, parseWebAddress } from '@/core/links/files.ts'
import type { QuorlEntry } from '@api/org/directory.ts'

type FrameSettings = Pick<
  QuorlEntry,
  'hasIframePermissionFeature' | 'iframeEmbedPermission' | 'iframeEmbedPermissionType' | 'iframeEmbedWhiteList'
>

export interface FrameAddress {
  address: string
  /** Scheme and host. Users and hotels allow embedded pages by this. */
  origin: string
}

/**
 * Parses the address in the placeholder image of an embedded page. Returns undefined unless it is an external web page.
 */
export function parseFrameAddress(placeholder: string): FrameAddress | undefined {
  const [, source = ''] = /placeholder\.php\?src=(.*)/.exec(placeholder) ?? []
  const address = /^https?%3a/i.test(source) ? decodeUrlText(source) : source.replace(/^\/\//, 'https://')
  const url = parseWebAddress(address)
  return url && { address: url.href, origin: `${url.protocol}//${url.hostname}` }
}

export type FrameDecision = 'show' | 'ask' | 'block'

/** Decides whether an external page may be embedded. Returns undefined if the hotel doesn't use embedded pages. */
export function decideFrame(
  { origin }: FrameAddress,
  quorl: FrameSettings | undefined,
  allowed: string[],
): FrameDecision | undefined {
  if (!quorl?.hasIframePermissionFeature) return undefined
  if (quorl.iframeEmbedPermissionType === 'selected-domain') {
    return quorl.iframeEmbedWhiteList?.includes(origin) ? 'show' : 'block'
  }
  const decisions: Record<string, FrameDecision> = {
    'always-allow': 'show',
    'user-confirmation': allowed.includes(origin) ? 'show' : 'ask',
    'never-allow': 'block',
  }
  return decisions[quorl.iframeEmbedPermission || 'never-allow']
}
