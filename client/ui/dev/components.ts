/** The fields, menus and questions that all pages share. Not part of the built interface. */
import { legacy_createStore } from "redux";
import { createApp } from "vue";
import { Store } from "../features/store-adaptor.ts";
import { redDetailChangeMask } from "../reducers/detail.ts";
import { rootReducer } from "../reducers/index.ts";
import "../styles/theme.css";
import Components from "./components-page.vue";

Store.configure({ store: legacy_createStore(rootReducer as never) as never });
Store.instance.dispatch(redDetailChangeMask({ "*": { hide: true }, r: { hide: true } }));
createApp(Components).mount("#app");
