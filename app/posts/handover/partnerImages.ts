import type { PostRecord } from '@api/posts/posts.ts'

/** Some partners' texts name pictures that come with the app. */
export const withPartnerImages = ({ text, type, apiType }: PostRecord): string =>
  type === 'API' && apiType === 'reviewPartner'
    ? text.replaceAll('/images/api/reviewPartner', './img/api/reviewPartner')
    : text
