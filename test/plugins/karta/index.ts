import { appendFileSync } from "node:fs";
import type { PluginFactory } from "../../../server/hxplugins/types.ts";

/** An insurer's health card for tests: it asks for a code that came by SMS, and notes the answer in "karta.log". */
const karta: PluginFactory =
  ({ olvaPath }) =>
  (msg, { _input: input }, response) => {
    response.start("Zdravotná karta");
    if (msg === "UI_HEALTH_CARD_CODE_SUBMIT") {
      appendFileSync(olvaPath("karta.log"), `${input?.s_smscode?.[0]?.value.smscode.value}\n`);
      response.send("Zdravotná karta prišla.", "karta");
    } else {
      const payload = { _input: "sms_code" };
      response.send(
        (answer) =>
          answer
            .text("Sms kód bol odoslaný")
            .dialog()
            .action("UI_HEALTH_CARD_CODE_SUBMIT", "Zadajte SMS kod pre získanie", payload),
        "kod",
      );
    }
    response.end();
    return true;
  };

export default karta;
