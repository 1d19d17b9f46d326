import { apiBase } from '@/core/environment.ts'
import { urlToAppLocation } from '@/core/org/entryTypes.ts'
import { download, parseWebAddress } from '@/core/links/files.ts'
import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { quorls } from '@/core/org/quorls.ts'
import { router } from '@/core/pages/router.ts'
import { user } from '@/core/session/user.ts'
import { openInSystemBrowser } from '@/device/systemBrowser.ts'
import { lang } from '@/i18n/lang.ts'
import { settings } from '@/settings.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { ref } from 'vue'
import { rememberAllowed } from './rememberAllowed.ts'

type Warning = 'always' | 'once'

export type LinkTarget =
  | { kind: 'screen'; route: string }
  | { kind: 'file'; address: string }
  | { kind: 'page'; address: string; warning?: Warning }

export interface LinkRules {
  /** The hosts of the app and the hotels. */
  hosts: string[]
  serviceDomain: string
  /** The hotel's setting for the warning before external pages. */
  warning?: Warning
  /** Addresses for which the user has turned off the warning. */
  allowed: string[]
}

/** Returns the target of a link. Undefined for links that the browser handles, such as phone numbers. */
export function linkTarget(
  href: string,
  { hosts, serviceDomain, warning, allowed }: LinkRules,
): LinkTarget | undefined {
  const url = parseWebAddress(href, apiBase)
  if (!url) return undefined
  const address = url.href
  if (hosts.includes(url.host)) {
    const route = urlToAppLocation(url.pathname + url.search + url.hash)
    if (route) return { kind: 'screen', route }
    return { kind: url.pathname.startsWith('/uploads/') ? 'file' : 'page', address }
  }
  const isOurs = `.${url.hostname}`.endsWith(`.${serviceDomain}`)
  const isAllowed = warning === 'once' && allowed.some(allowedPage => parseWebAddress(allowedPage)?.href === address)
  return { kind: 'page', address, warning: isOurs || isAllowed ? undefined : warning }
}

/** Returns the rules for links in texts, from the settings of the current hotel and the user. */
function currentRules(): LinkRules {
  const currentHotel = quorls.get()?.[currentGlobals.value?.ID ?? '']
  const permission = currentHotel?.externalLinkClickPermission || 'always-alert'
  // Other permissions need no warning.
  const warnings: Record<string, Warning> = { 'always-alert': 'always', 'alert-once': 'once' }
  const hotelHosts = quorls.getArray().map(({ subDomain, domain }) => `${subDomain}.${domain}`)
  return {
    hosts: [location.host, new URL(apiBase).host, ...hotelHosts],
    serviceDomain: settings.serviceDomain,
    warning: currentHotel?.hasExternalLinkFeature ? warnings[permission] : undefined,
    allowed: user.get()?.externalLinkClickAllowedList ?? [],
  }
}

async function warnThenOpen(address: string, warning: Warning) {
  const isRemembered = ref(false)
  const rememberLabel = lang.t('Don’t show this again for %address', 'linkedText', { '%address': address })
  const isConfirmed = await confirmModal.ask({
    headline: lang.t('Warning!', 'linkedText'),
    text: lang.t('You are about to leave %domain. Do you want to continue?', 'linkedText', {
      '%domain': settings.serviceDomain,
    }),
    checkbox: warning === 'once' ? { label: rememberLabel, ticked: isRemembered } : undefined,
    yes: lang.t('Continue', 'linkedText'),
  })
  if (!isConfirmed) return
  // Open the window immediately after the tap, or the browser blocks it.
  openInSystemBrowser(address)
  if (isRemembered.value) void rememberAllowed('externalLinkClickAllowedList', address)
}

/**
 * Opens a link in a text: a page of the app, a file or an external page. Returns false if the browser should handle it.
 */
export function followLink(href: string): boolean {
  const target = linkTarget(href, currentRules())
  if (!target) return false
  if (target.kind === 'screen') void router.push(target.route)
  else if (target.kind === 'file') download(target.address)
  else if (target.warning) void warnThenOpen(target.address, target.warning)
  else openInSystemBrowser(target.address)
  return true
}
