import type { PostRecord } from '@api/posts/posts.ts'

/** Texts of this partner contain images that are part of the app. */
export const withPartnerImages = ({ text, type, apiType }: PostRecord): string =>
  type === 'API' && apiType === 'reviewPartner'
    ? text.replaceAll('/images/api/reviewPartner', './img/api/reviewPartner')
    : text
