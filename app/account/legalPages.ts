import { language } from '@/core/session/language.ts'
import { openInSystemBrowser } from '@/device/systemBrowser.ts'
import { settings } from '@/settings.ts'

const open = (path: string) => openInSystemBrowser(settings.legalSiteBase + path)

/** What people agree to. The pages lie outside of the app. */
export const legalPages = {
  /** Quorls of a marketing cooperation have terms of their own. */
  openTerms(quorlType: string) {
    if (quorlType === 'marketingCooperation') open('abb_cooperation')
    else open(language.getLocale() === 'de' ? 'de/allgemeine-geschaeftsbedingungen/' : 'en/terms-and-conditions/')
  },
  /** `product` is the word under which the quorl knows the app. */
  openPrivacyTerms: (product = 'stavora') =>
    open(`privacy/${encodeURIComponent(product)}/${language.getLocale() || 'en'}`),
}
