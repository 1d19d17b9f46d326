import { readEncoded, readWebAddress } from '@/core/links/files.ts'
import type { QuorlEntry } from '@api/house/directory.ts'

type FrameSettings = Pick<
  QuorlEntry,
  'hasIframePermissionFeature' | 'iframeEmbedPermission' | 'iframeEmbedPermissionType' | 'iframeEmbedWhiteList'
>

export interface FramePlace {
  address: string
  /** Scheme and host: what people allow, and quorls list. */
  origin: string
}

/** What a placeholder picture stands for. Only other pages of the web may show. */
export function framePlace(placeholder: string): FramePlace | undefined {
  const [, source = ''] = /placeholder\.php\?src=(.*)/.exec(placeholder) ?? []
  const address = /^https?%3a/i.test(source) ? readEncoded(source) : source.replace(/^\/\//, 'https://')
  const url = readWebAddress(address)
  return url && { address: url.href, origin: `${url.protocol}//${url.hostname}` }
}

export type FrameDecision = 'show' | 'ask' | 'block'

/** Whether a page of others may show within a text; nothing where the quorl has no frames. */
export function decideFrame(
  { origin }: FramePlace,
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
