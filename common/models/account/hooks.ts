/*
 * Keeps accounts consistent around saves and deletions: user names and emails stay unique as long
 * as saves run one at a time, the password is stored as a hash, and tokens end with the password
 * or account they belong to. What the password step learns before the save reaches the step after
 * it through `ctx.state`.
 */
import { hashPassword } from "../../../lib/passwords.ts";
import { type HookContext, invalid } from "../../../lib/rest/index.ts";
import type { Account } from "./model.ts";

type Context = HookContext<Account>;

export async function beforeSave(ctx: Context): Promise<void> {
  await refuseTaken(ctx);
  await protectPassword(ctx);
}

/** A new password ends the logins made with the old one, except that of the window where it was changed. */
export async function afterSave(ctx: Context): Promise<void> {
  // A new account has no logins to end. The old password sent again as plain text counts as new
  // too, for it differs from the stored hash.
  if (ctx.state["hasNewPassword"] && !ctx.isNewInstance && ctx.instance) {
    await endLogins(ctx, ctx.instance.id, ctx.options.accessToken?.id);
  }
}

export async function afterDelete(ctx: Context): Promise<void> {
  const id = ctx.where?.["id"];
  if (typeof id !== "string") return;
  await endLogins(ctx, id);
  await ctx.app.models.RoleMapping.destroyAll({ principalId: id });
}

async function refuseTaken({ model, instance, data, currentInstance }: Context): Promise<void> {
  const sent = instance ?? data ?? {};
  for (const field of ["username", "email"] as const) {
    const value = sent[field];
    // An unchanged value is skipped, so saving what was read costs no search.
    if (!value || value === currentInstance?.[field]) continue;
    const [holder] = await model.find({ where: { [field]: value }, limit: 1 });
    if (holder && holder.id !== currentInstance?.id) throw invalid(model.name, { [field]: "uniqueness" });
  }
}

async function protectPassword({ model, instance, data, currentInstance, state }: Context): Promise<void> {
  const target: Partial<Account> = instance ?? data ?? {};
  const stored = currentInstance?.password;
  // Empty counts as not sent: a new account is refused, an existing one keeps its hash.
  if (!target.password) {
    if (!stored) throw invalid(model.name, { password: "presence" });
    // Windows never see the hash, so they can't send it back.
    if (instance) target.password = stored;
    else delete target.password;
  } else if (target.password !== stored) {
    target.password = await hashPassword(target.password);
    state["hasNewPassword"] = true;
  }
}

async function endLogins({ app }: Context, userId: string, except?: string): Promise<void> {
  const tokens = await app.models.AccessToken.find({ where: { userId } });
  await Promise.all(tokens.map(({ id }) => id !== except && app.models.AccessToken.deleteById(id)));
}
