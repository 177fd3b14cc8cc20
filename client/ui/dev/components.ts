/** The fields, menus and questions that all pages share. Not part of the built interface. */
import { createApp } from "vue";
import "../styles/theme.css";
import Components from "./components-page.vue";

createApp(Components).mount("#app");
