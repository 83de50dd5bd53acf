/** Newer versions of the application. */
import { asyncOperation } from '../operations'
import { bool, list, optional, record, text, unused, type Value } from '../wire'

export const UpdateView = record('UpdateView', {
  version: text, // the new version
  notes: text, // release notes; may be empty
  unused3: unused(bool),
  downloadPlace: text, // text that says where to get the update; its links can be clicked
})
export type UpdateView = Value<typeof UpdateView>

export const InstallStep = record('InstallStep', {
  program: text, // program to start
  programArguments: list(text),
})
export type InstallStep = Value<typeof InstallStep>

export const checkUpdate = asyncOperation(42, {}, optional(UpdateView))
/** Only for cores that can install updates: this one says where to get them. */
export const installUpdate = asyncOperation(139, { dataDirectory: text }, InstallStep)
