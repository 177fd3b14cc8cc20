// The tests import parts of the user interface; the build knows what to do with these.
declare module "*.css";
declare module "*.vue" {
  const component: import("vue").Component;
  export default component;
}
