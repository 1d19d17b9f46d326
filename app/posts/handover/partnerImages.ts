import type { PostRecord } from '@api/posts/posts.ts'

/**
 * Returns the text of a post. In posts of the review partner, the image URLs are replaced by those of images in the
 * app.
 */
export const withPartnerImages = ({ text, type, apiType }: PostRecord): string =>
  type === 'API' && apiType === 'reviewPartner'
    ? text.replaceAll('/images/api/reviewPartner', './img/api/reviewPartner')
    : text
