import { expect, onTestFinished, test } from 'vitest'
import { openHotel } from '../../testing/fixture.ts'
import { defaultHashCost } from './passwords.ts'
import { unusedLogin } from './signIn.ts'

const wrong = { username: 'ann', password: 'wrong' }
const right = { username: 'ann', password: 'right password' }

test('slows down guessing, but not the user on another device', async () => {
  const { post, loginDelays } = await openHotel()
  for (let guess = 0; guess < 100; guess++) {
    const answer = await post('/user/json-login', wrong, {}, '10.0.0.1')
    expect(answer.json()).toMatchObject({ success: false, error: 'Wrong name or password' })
  }
  const atName = loginDelays.filter(pause => pause > 1000)
  expect(loginDelays.slice(0, 3)).toEqual([250, 500, 1000])
  expect(atName.at(-1)).toBe(5000)
  expect(atName.length).toBeGreaterThan(90)

  loginDelays.length = 0
  expect((await post('/user/json-login', right, {}, '10.0.0.2')).json().success).toBe(true)
  expect(loginDelays).toEqual([])

  expect((await post('/user/json-login', right, {}, '10.0.0.1')).json().success).toBe(true)
  expect(Math.max(...loginDelays)).toBe(5000)

  loginDelays.length = 0
  await post('/user/json-login', right, {}, '10.0.0.1')
  expect(Math.max(...loginDelays)).toBeLessThan(5000)
})

test('does not reveal whether a name exists', async () => {
  const { post } = await openHotel()
  const names = ['ann', 'nobody']
  const steps = await Promise.all(names.map(name => post('/user/loginName', { name })))
  expect(steps[0]!.body).toBe(steps[1]!.body)

  const refusals = await Promise.all(names.map(username => post('/user/json-login', { ...wrong, username })))
  expect(refusals[0]!.body).toBe(refusals[1]!.body)
  // Ann's hash is a cheap one in this test; an unknown name still costs the full time.
  const start = performance.now()
  await post('/user/json-login', { ...wrong, username: 'nobody' })
  expect(performance.now() - start).toBeGreaterThan(30)
})

test('queues the attempts of one source up to a limit', async () => {
  const { post } = await openHotel()
  // Checking an unknown name takes as long as a real one.
  const guess = { ...wrong, username: 'nobody' }
  const answers = await Promise.all(Array.from({ length: 20 }, () => post('/user/json-login', guess)))
  expect(answers.filter(answer => answer.statusCode === 429)).toHaveLength(15)
})

/** Makes hashing cheaper, for tests with many guesses. */
function lowerHashingCost() {
  const cost = { ...defaultHashCost }
  Object.assign(defaultHashCost, { N: 2 ** 12, p: 1 })
  onTestFinished(() => void Object.assign(defaultHashCost, cost))
}

test('a guessing device does not block other devices at its address', async () => {
  lowerHashingCost()
  const { post } = await openHotel()
  const signIn = (username: string, password: string, deviceID: string) =>
    post('/user/json-login', { username, password, deviceID })
  const right = 'right password'
  expect((await signIn('ann', right, 'phone')).json().success).toBe(true)

  const guesses = Array.from({ length: 100 }, (_, at) => [
    signIn('ann', 'wrong', 'guesser'),
    signIn(`name ${at}`, 'wrong', 'guesser'),
  ])
  // Ann uses a known device, Ben a new one.
  const answers = await Promise.all([signIn('ann', right, 'phone'), signIn('ben', right, 'new')])
  expect(answers.map(answer => answer.json().success)).toEqual([true, true])
  const refused = (await Promise.all(guesses.flat())).filter(({ statusCode }) => statusCode === 429)
  expect(refused.length).toBeGreaterThan(100)
})

test('changing device IDs does not block new devices at other addresses', async () => {
  lowerHashingCost()
  const { post } = await openHotel()
  const signIn = (username: string, password: string, deviceID: string, address: string) =>
    post('/user/json-login', { username, password, deviceID }, {}, address)
  const guesses = Array.from({ length: 60 }, (_, at) => signIn(`name ${at}`, 'wrong', `device ${at}`, '10.0.0.9'))
  await guesses[0]
  expect((await signIn('ben', 'right password', 'new', '10.0.0.1')).json().success).toBe(true)
  await Promise.all(guesses)
})

test('names can be typed without accents, and other spellings give no extra attempts', async () => {
  const { app, post, loginDelays } = await openHotel()
  const { db } = app
  const hash = db.get<{ password: string }>('SELECT password FROM users')!.password
  function hire(name: string) {
    const login = unusedLogin(db, name)
    const userID = db.insert('users', { ...login, name, password: hash, homequorlID: 1, lastChange: 1 })
    db.insert('memberships', { quorlID: 1, userID })
    return login.login
  }
  const signIn = async (username: string, password = 'right password') =>
    (await post('/user/json-login', { username, password })).json().user?.name
  for (const name of ['Ana Hadžić', 'Ela Yıldız', 'Tim O’Brien', 'Samuel Jörg Müller', '花子 田中']) hire(name)
  expect(await signIn('ana hadzic')).toBe('Ana Hadžić')
  expect(await signIn('ELA YILDIZ')).toBe('Ela Yıldız')
  expect(await signIn("Tim O'Brien")).toBe('Tim O’Brien')
  expect(await signIn('Samuel Joerg Mueller')).toBe('Samuel Jörg Müller')
  expect(await signIn('Müller Samuel Jörg')).toBe('Samuel Jörg Müller')
  expect(await signIn('田中 花子')).toBe('花子 田中')
  // A later user with a similar name doesn't take over what Ana types.
  expect(hire('Ana Hadzic')).toBe('ana hadzic 2')
  expect(await signIn('ana hadzic')).toBe('Ana Hadžić')

  // After a user was renamed, she can sign in with both names. A name can also be used again after its user has left.
  db.run("UPDATE users SET name = 'Ela Kaya' WHERE name = 'Ela Yıldız'")
  expect([await signIn('Ela Kaya'), await signIn('ela yıldız')]).toEqual(['Ela Kaya', 'Ela Kaya'])
  expect(hire('Elá Kaya')).toBe('elá kaya 2')
  expect([await signIn('Ela Kaya'), await signIn('Ela Kaya 2')]).toEqual(['Ela Kaya', 'Elá Kaya'])
  // After her name has changed, she signs in without the number, which belonged to her previous name.
  db.run("UPDATE users SET name = 'Ela Demir' WHERE login = 'elá kaya 2'")
  expect([hire('Elá Demir'), await signIn('Ela Demir')]).toEqual(['elá demir 2', 'Ela Demir'])
  db.run("UPDATE memberships SET isActivated = '0' WHERE userID = (SELECT ID FROM users WHERE login = 'tim o’brien')")
  expect(hire('Tim O’Brien')).toBe('tim o’brien 2')
  expect(await signIn('Tim O’Brien')).toBe('Tim O’Brien')

  loginDelays.length = 0
  for (const name of ['ana hadžić', 'ana hadzic', 'ana hadžic', 'ána hadzic']) await signIn(name, 'wrong')
  expect(loginDelays).toEqual([250])
})
