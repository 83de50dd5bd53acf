/*
 * Follows one account through three states: opened with its keychain, copied as plain files, and
 * opened from the copy with the recovery words. The order matters: the program and the keychain
 * are closed before the folder is copied, and the words from `createAccount` are needed again at
 * the end.
 */
import { cpSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { hasKeychain, openKeychain } from './keychain'
import { TestPeople } from './people'

test.runIf(hasKeychain)(
  'a copied data folder is unreadable without the keychain; the recovery words open it',
  async () => {
    const people = await TestPeople.start()
    const keychain = await openKeychain()
    const ada = people.person('Ada Lovelace', { DBUS_SESSION_BUS_ADDRESS: keychain.address })
    await ada.open()
    const words = await ada.createAccount()
    await ada.createCommunity('Gardeners')
    await ada.key('composer').fill('Roses are red')
    await ada.page.keyboard.press('Enter')
    await ada.page.getByRole('log').getByText('Roses are red').waitFor()
    expect(await ada.page.getByText('Key stored in a file').count()).toBe(0)
    await ada.close()
    // Reaching home without entering the words shows that the key was found again after a restart.
    await ada.open()
    await ada.key('home').waitFor()
    await ada.close()
    await keychain.close()

    // This person gets no keychain address, so the default from `people.ts` applies, which leads
    // nowhere.
    const thief = people.person('Thief')
    cpSync(ada.folder, thief.folder, { recursive: true })
    const files = readdirSync(thief.folder, { recursive: true, withFileTypes: true }).filter((file) => file.isFile())
    // Latin-1 turns each byte into one character, so binary files can be searched for plain text
    // too.
    const stolen = files.map((file) => readFileSync(join(file.parentPath, file.name), 'latin1')).join()
    for (const secret of ['Lovelace', 'Gardeners', 'Roses', words.join(' ')]) expect(stolen).not.toContain(secret)
    await thief.open()
    await thief.field('recovery-words').fill(words.join(' '))
    await thief.key('locked-unlock').click()
    await thief.page.getByText('Key stored in a file').waitFor()
    expect([...ada.faults, ...thief.faults]).toEqual([])
  },
)
