import { afterAll, beforeAll, expect, it } from "vitest";
import { startRestApp, type TestRestApp } from "../test/rest-app.ts";
import { addUserToRole, importEntries, type SeedItem } from "./seeding.ts";

let rest: TestRestApp;
beforeAll(async () => {
  rest = await startRestApp({ models: [], withAccounts: true });
});
afterAll(() => rest.close());

const seedAccounts = (...data: SeedItem[]) =>
  importEntries(rest.app, "account", { findByView: "byUsername", findBy: "username", data });
const jana = { username: "jana", email: "jana@example.com", password: "prvé" };
const loginStatus = async (password: string) =>
  (await rest.post("/accounts/login", { username: "jana", password })).status;

it("changes only marked records, and goes on after one that can't be made", async () => {
  await seedAccounts({ username: "bez hesla", email: "x@example.com" }, jana);
  await seedAccounts({ ...jana, password: "druhé" });
  expect(await loginStatus("prvé")).toBe(200);
  await seedAccounts({ ...jana, password: "druhé", __update: false });
  expect([await loginStatus("prvé"), await loginStatus("druhé")]).toEqual([401, 200]);
  await seedAccounts({ ...jana, __delete: 0, __update: true }, { username: "nikto", __delete: true });
  expect(await rest.models.account.find()).toEqual([]);
});

it("leaves out what has no key, instead of taking the first account for it", async () => {
  await seedAccounts(jana);
  const mistyped = { userName: "eva", email: "eva@example.com", password: "tretie" };
  await seedAccounts({ ...mistyped, __update: true }, { ...mistyped, username: " ", __delete: true });
  expect(await rest.models.account.find()).toMatchObject([{ username: "jana" }]);
  expect([await loginStatus("prvé"), await loginStatus("tretie")]).toEqual([200, 401]);
  await seedAccounts({ ...jana, __delete: true });
});

it("makes related records together with a new one only", async () => {
  const data = [
    { principalType: "account", principalId: "a" },
    { principalType: "account", principalId: "b" },
  ];
  const seed = () =>
    importEntries(rest.app, "Role", {
      findByView: "byName",
      findBy: "name",
      data: [{ name: "nočná", __: { principals: { belongToKey: "madeFor", data } } }],
    });
  await seed();
  await expect.poll(() => rest.models.RoleMapping.find()).toHaveLength(2);
  await seed();
  const [role] = await rest.models.Role.find({ where: { name: "nočná" } });
  const mappings = await rest.models.RoleMapping.find({ where: { roleId: role?.id } });
  expect(mappings.map(({ principalId }) => principalId).sort()).toEqual(["a", "b"]);
  expect(mappings[0]).toHaveProperty("madeFor", role?.id);
});

it("names a view that is missing, and passes over a model that is", async () => {
  const list = { findByView: "byNothing", findBy: "name", data: [{ name: "x" }] };
  await expect(importEntries(rest.app, "Role", list)).rejects.toThrow(
    'view "byNothing" does not exists on model Role',
  );
  await importEntries(rest.app, "Nothing", list);
});

it("gives a role once, however often the server starts", async () => {
  await seedAccounts({ ...jana, username: "admin" });
  await importEntries(rest.app, "Role", { findByView: "byName", findBy: "name", data: [{ name: "admin" }] });
  for (let start = 0; start < 2; start++) await addUserToRole(rest.app, "admin", "admin");
  await addUserToRole(rest.app, "nikto", "admin");
  const [admin] = await rest.models.account.find({ where: { username: "admin" } });
  expect(await rest.models.RoleMapping.find({ where: { principalId: admin?.id } })).toHaveLength(1);
});
