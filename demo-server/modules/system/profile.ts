/*
 * Lets users see and change their own account: details, password and avatar. Except for the image
 * route, everything acts on the user of the call, so no user id is taken from the request. An
 * upload stores the file and writes its address to the user, and the open image route later looks
 * for that same address before giving the file out.
 */
import type { Profile, ProfileInfo } from '../../../src/api/system/profile.ts'
import { showUser, signOut, tokenOf, users } from '../../access.ts'
import { FileAnswer, Refusal } from '../../answers.ts'
import { files } from '../../files.ts'
import { defineModule } from '../../module.ts'
import { passwordOf, setPassword } from '../../passwords.ts'

const MAX_AVATAR = 2 * 1024 * 1024

export default defineModule({
  name: 'system',
  partners: true,
  tenants: true,

  routes({ db, get, post, put }) {
    get<Profile>('/profile', ({ user }) => {
      const { deptName, roleNames } = showUser(db, user)
      return { user, roleNames, deptName }
    })
    put<void, Partial<ProfileInfo>>('/profile', ({ user, body }) => {
      // An email left out becomes empty text and so clears the stored one.
      const { nickname = '', email = '', phone = '' } = body
      if (!nickname.trim()) throw new Refusal('请填写昵称', 'Enter a nickname')
      // Only users tied to a supplier or customer can change their phone here; for others a sent
      // phone is ignored.
      const isPartner = user.supplierId || user.customerId
      db(users).update(user.id, { nickname, email, ...(isPartner && { phone }) })
    })
    put<void, { oldPassword: string; newPassword: string }>(
      '/profile/password',
      ({ user, body, request }) => {
        if (passwordOf(db, user.id)?.text !== body.oldPassword) {
          throw new Refusal('原密码不正确', 'The current password is wrong')
        }
        if (body.newPassword === body.oldPassword) {
          throw new Refusal('新密码不能与原密码相同', 'Choose a password other than the current one')
        }
        setPassword(db, user.id, body.newPassword)
        signOut(db, user, tokenOf(request))
      },
    )

    post<string>('/profile/avatar', async ({ user, upload }) => {
      const file = (await upload()).files[0]
      if (!file?.type.startsWith('image/')) throw new Refusal('请选择图片', 'Choose an image')
      if (file.data.length > MAX_AVATAR) throw new Refusal('图片不能超过 2MB', 'The image exceeds 2 MB')
      // The file goes in first because its new id is part of the address. The image route compares
      // this text exactly, so both places must build it alike.
      const avatar = `/api/profile/avatar/${db(files).insert(file).id}`
      db(users).update(user.id, { avatar })
      return avatar
    })
    // Images carry no token. Only avatars are given out here, and never as a page.
    get(
      '/profile/avatar/:id',
      ({ id, reply }) => {
        // Once a user has a new avatar, the old image is no longer found here. An id not in use is
        // looked up as 0 instead, which keeps other stored files from being fetched by number.
        const inUse = db(users).rows.some((user) => user.avatar === `/api/profile/avatar/${id}`)
        const { data, type } = db(files).get(inUse ? id : 0)
        // An image such as an SVG can hold scripts. The sandbox keeps them from running, and
        // nosniff keeps the browser from treating the data as another type.
        reply.header('content-security-policy', 'sandbox').header('x-content-type-options', 'nosniff')
        return new FileAnswer(data, type)
      },
      { open: true },
    )
  },
})
