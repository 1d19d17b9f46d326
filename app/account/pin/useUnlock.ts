import { ajax } from '@/core/requests/ajax.ts'
import { errorText, isNetworkError } from '@/core/requests/errors.ts'
import { hasValue } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { CheckPasswordAnswer, CheckPinAnswer } from '@api/account/account.ts'
import { computed, ref, watch } from 'vue'

const minPinLength = 4

export const offlineText = () =>
  lang.t(
    'Your internet connection failed! Your pin cannot be checked at the moment. Please make sure to regain your connection to unlock your app.',
    'user',
  )

async function checkPin(pin: string): Promise<boolean> {
  const answer = await ajax('user/checkPin', { quiet: true }).post<CheckPinAnswer>({ pin })
  return hasValue(answer.pinCorrect)
}

async function checkPassword(pwd: string): Promise<boolean> {
  const answer = await ajax('user/checkPwd.json', { quiet: true }).post<CheckPasswordAnswer>({ pwd })
  return hasValue(answer.istrue)
}

/**
 * State and actions of the lock screen. The server checks the PIN while the user types it, and the PIN or password when
 * they confirm.
 */
export function useUnlock(unlock: () => void) {
  const pin = ref('')
  const password = ref('')
  /** Whether the password is asked for instead of the PIN. */
  const asksPassword = ref(false)
  const busy = ref(false)

  /** Why unlocking failed: `wrong` PIN or password, `offline`, or the error of the request. */
  const fault = ref<unknown>()
  const faultText = computed(() => {
    if (!fault.value) return ''
    if (fault.value === 'offline') return offlineText()
    if (fault.value !== 'wrong') return errorText(fault.value)
    return asksPassword.value
      ? lang.t('The password is incorrect.', 'user')
      : lang.t('Your pin code was incorrect', 'user')
  })

  /** PIN checks that were already requested, so that confirming doesn't send the same PIN again. */
  const startedChecks = new Map<string, Promise<boolean>>()
  function checkPinOnce(typed: string): Promise<boolean> {
    const check = startedChecks.get(typed) ?? checkPin(typed)
    startedChecks.set(typed, check)
    check.catch(() => startedChecks.delete(typed))
    return check
  }

  /**
   * Returns whether the check succeeded; undefined on an error. A missing connection is always reported, other errors
   * only on confirm.
   */
  async function tryUnlock(check: Promise<boolean>): Promise<boolean | undefined> {
    try {
      const isRight = await check
      if (fault.value === 'offline') fault.value = undefined
      if (isRight) unlock()
      return isRight
    } catch (failure) {
      if (isNetworkError(failure)) fault.value = 'offline'
      else if (busy.value) fault.value = failure
      return undefined
    }
  }

  watch(pin, (typed, previous) => {
    const isAdded = typed.length > previous.length
    if (isAdded && typed.length >= minPinLength) void tryUnlock(checkPinOnce(typed))
  })
  watch(asksPassword, () => (fault.value = undefined))

  /** Checks the PIN or password that the user has entered. */
  async function confirm() {
    const entered = asksPassword.value ? password.value : pin.value
    if (!entered || busy.value) return
    busy.value = true
    fault.value = undefined
    const isCorrect = await tryUnlock(asksPassword.value ? checkPassword(entered) : checkPinOnce(entered))
    // Undefined if it couldn't be checked: then the user can try the same again.
    if (isCorrect === false) {
      fault.value = 'wrong'
      pin.value = ''
      password.value = ''
    }
    busy.value = false
  }

  return { pin, password, asksPassword, busy, faultText, confirm }
}
