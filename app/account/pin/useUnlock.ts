import { ajax } from '@/core/requests/ajax.ts'
import { failureText, isOffline } from '@/core/requests/refusal.ts'
import { hasValue } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { CheckPasswordAnswer, CheckPinAnswer } from '@api/account/account.ts'
import { computed, ref, watch } from 'vue'

const shortest = 4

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

/** Asks the server about the PIN while it is typed, and about either when it is confirmed. */
export function useUnlock(open: () => void) {
  const pin = ref('')
  const password = ref('')
  /** The password is given in place of the PIN. */
  const asksPassword = ref(false)
  const busy = ref(false)

  /** "wrong", "offline", or what else the server said. */
  const fault = ref<unknown>()
  const faultText = computed(() => {
    if (!fault.value) return ''
    if (fault.value === 'offline') return offlineText()
    if (fault.value !== 'wrong') return failureText(fault.value)
    return asksPassword.value
      ? lang.t('The password is incorrect.', 'user')
      : lang.t('Your pin code was incorrect', 'user')
  })

  /** Each PIN is asked about once, although it is checked again when it is confirmed. */
  const asked = new Map<string, Promise<boolean>>()
  function isPin(typed: string): Promise<boolean> {
    const asking = asked.get(typed) ?? checkPin(typed)
    asked.set(typed, asking)
    asking.catch(() => asked.delete(typed))
    return asking
  }

  /** Tells whether it was right. A missing connection is always told, other failures only to whoever confirmed. */
  async function opens(asking: Promise<boolean>): Promise<boolean | undefined> {
    try {
      const isRight = await asking
      if (fault.value === 'offline') fault.value = undefined
      if (isRight) open()
      return isRight
    } catch (failure) {
      if (isOffline(failure)) fault.value = 'offline'
      else if (busy.value) fault.value = failure
      return undefined
    }
  }

  watch(pin, (typed, former) => {
    if (typed.length >= shortest && typed.length > former.length) void opens(isPin(typed))
  })
  watch(asksPassword, () => (fault.value = undefined))

  async function confirm() {
    const typed = asksPassword.value ? password.value : pin.value
    if (!typed || busy.value) return
    busy.value = true
    fault.value = undefined
    if ((await opens(asksPassword.value ? checkPassword(typed) : isPin(typed))) === false) {
      fault.value = 'wrong'
      pin.value = password.value = ''
    }
    busy.value = false
  }

  return { pin, password, asksPassword, busy, faultText, confirm }
}
