// In a file of its own, because the headers of the window systems define words like "None" and "Bool".
#define VK_USE_PLATFORM_XLIB_KHR
#define VK_USE_PLATFORM_WAYLAND_KHR
#include "gpu/native_surface.h"

namespace platform::gpu {

// The caller owns the surface and must destroy it before the instance. A window system other than
// the two below also yields null.
VkSurfaceKHR makeNativeSurface(VkInstance instance, const NativeWindow& window) {
  VkSurfaceKHR surface = VK_NULL_HANDLE;
  if (window.system == NativeWindow::System::X11) {
    VkXlibSurfaceCreateInfoKHR info = {VK_STRUCTURE_TYPE_XLIB_SURFACE_CREATE_INFO_KHR};
    info.dpy = static_cast<Display*>(window.display);
    info.window = static_cast<::Window>(window.window);
    // Functions of extensions are looked up at run time; the pointer is null when the instance
    // lacks the extension.
    const auto make = reinterpret_cast<PFN_vkCreateXlibSurfaceKHR>(
        vkGetInstanceProcAddr(instance, "vkCreateXlibSurfaceKHR"));
    if (!make || make(instance, &info, nullptr, &surface) != VK_SUCCESS) return VK_NULL_HANDLE;
  } else if (window.system == NativeWindow::System::Wayland) {
    VkWaylandSurfaceCreateInfoKHR info = {VK_STRUCTURE_TYPE_WAYLAND_SURFACE_CREATE_INFO_KHR};
    info.display = static_cast<wl_display*>(window.display);
    // The same field holds an X11 window's number above and the address of a wl_surface here,
    // hence the different cast.
    info.surface = reinterpret_cast<wl_surface*>(window.window);
    const auto make = reinterpret_cast<PFN_vkCreateWaylandSurfaceKHR>(
        vkGetInstanceProcAddr(instance, "vkCreateWaylandSurfaceKHR"));
    if (!make || make(instance, &info, nullptr, &surface) != VK_SUCCESS) return VK_NULL_HANDLE;
  }
  return surface;
}

}  // namespace platform::gpu
